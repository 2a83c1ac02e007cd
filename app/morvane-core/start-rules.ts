import type { DeepReadonly } from './deep-readonly';
import type { MidiProfile } from './settings/profiles';
import type { MidiAssignment } from './shortcuts';

/** What starts a cue besides GO, and what it does to other sound when it starts. */
export interface StartRules {
  hotCueEnabled?: boolean;
  /** Like "Ctrl + Shift + Q"; "Not Assigned" means none. */
  hotCueKey?: string;

  clockTriggerEnabled?: boolean;
  /** Local time of day, "HH:MM:SS", whatever the period. */
  clockTriggerTime?: string;
  /** How the inspector shows the time. */
  clockTriggerPeriod?: '24h' | 'am' | 'pm';
  clockDays?: Record<'mon' | 'tue' | 'wed' | 'thu' | 'fri' | 'sat' | 'sun', boolean>;

  timecodeTriggerEnabled?: boolean;
  /** "HH:MM:SS:FF". */
  timecodeTriggerValue?: string;

  midiTriggerEnabled?: boolean;
  midiProfileId?: string;
  midiAssignment?: MidiAssignment | null;

  oscTriggerEnabled?: boolean;
  oscAddress?: string;
  /** The address follows the cue's number. */
  oscAddressAuto?: boolean;

  fadeInEnabled?: boolean;
  /** Seconds, as the other fade times. */
  fadeInTime?: string;
  fadeOutEnabled?: boolean;
  fadeOutTime?: string;
  stopFadeEnabled?: boolean;
  stopFadeTime?: string;

  audioAction?: 'none' | 'duck-audio' | 'fade-in' | 'fade-out';
  audioActionSource?: string;
  /** What other sound is lowered to, at most 0. */
  duckLevelDb?: number;
  /** Seconds. */
  duckTime?: number;
  /** Older forms of `audioAction` and `duckLevelDb`, written for older readers. */
  duckAudioEnabled?: boolean;
  duckAmountDb?: string;
}

/** The address that starts a cue unless the operator chose another. */
export function getDefaultAutomationOscMessage(cueNumber: string): string {
  return `/Tavolen/${cueNumber.trim()}/Play`;
}

/** The rules with their MIDI trigger as it is stored now; the same record when nothing is old. */
export function migrateAutomationMidiStartRule(
  rules: DeepReadonly<StartRules>,
  _profiles: readonly DeepReadonly<MidiProfile>[],
): DeepReadonly<StartRules> {
  return rules;
}
