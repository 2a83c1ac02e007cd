/** The frame rates that a Timecode cue can run at. */
export type TimecodeFrameRate = '23.976' | '24' | '25' | '29.97df' | '29.97ndf' | '30';
