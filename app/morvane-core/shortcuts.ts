/** What a key or a MIDI control can do, whatever is selected. */
export type ShortcutAction =
  'go' | 'pause' | 'stop' | 'stopAll' | 'nextCue' | 'previousCue' | 'undo' | 'redo';

/** One MIDI control. Without a `type` none is assigned; without a device any will do. */
export interface MidiAssignment {
  deviceId: string;
  deviceName: string;
  type: '' | 'note' | 'cc';
  /** 1 to 16. */
  channel: number;
  /** 0 to 127. */
  number: number;
}
