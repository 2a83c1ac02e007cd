/** Timecode that runs, whatever it is heard as. It runs from the moment it is opened. */
export interface TimecodeSession {
  /** Where the timecode stands, as far as is known at this moment. */
  readonly frame: number;
  /** Like `resume` and `seek`, rejects with what is wrong; then the timecode runs on as before. */
  pause(): Promise<void>;
  /** Goes on from this frame. */
  resume(frame: number): Promise<void>;
  /** Resolves with the frame that is reported then. */
  seek(frame: number): Promise<number>;
  /** Asks a device where it stands. Resolves with why it runs no longer, null while it does. */
  follow(): Promise<string | null>;
  /** Resolves when no timecode goes out any more. */
  stop(): Promise<void>;
}

/** What a session runs through. */
export interface TimecodeStart {
  sessionId: number;
  startFrame: number;
  actualFps: number;
  nominalFps: number;
  dropFrame: boolean;
}
