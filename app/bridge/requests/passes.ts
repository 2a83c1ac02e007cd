/**
 * Which frames of a file are heard: one stretch after the other, each as often as it says. The
 * mixer, whoever feeds it and the preview all go by these, and so hear the same.
 */
export interface Passes {
  readonly stretches: readonly Stretch[];
  /** The stretch with which it begins again behind the last one; null: there it ends. */
  readonly again: number | null;
  /** A stretch that is longer than the file ends with silence: a picture goes on meanwhile. */
  readonly padded?: boolean;
  /** How loud each place of the file is heard; without it, as it is. */
  readonly envelope?: FileEnvelope;
}

export interface Stretch {
  readonly from: number;
  /** The first frame behind it; null: the file's end. */
  readonly to: number | null;
  /** How often it is heard in all; null: without end. */
  readonly times: number | null;
}

/** How the gain goes over a file. It belongs to the places, however often they are heard. */
export interface FileEnvelope {
  /** By their places. */
  readonly keyframes: readonly GainPoint[];
  /** The file's length, of which each place is a share; 0 while nobody knows it. */
  readonly frames: number;
}

export interface GainPoint {
  readonly percent: number;
  /** -60 is silence. */
  readonly gainDb: number;
  /** How the gain moves on to the next point. */
  readonly interpolation: 'linear' | 'curve';
}

/** How far a voice has got with its passes, and what it holds of its file. */
export interface VoicePlace {
  /** In seconds of the file: where the voice stands, and up to where it holds sound. */
  seconds: number;
  duration: number;
  /** The stretch that the voice is in, and how often that was heard to its end already. */
  stretch: number;
  made: number;
  /** How many stretches were heard to their end. */
  turns: number;
  /** All passes are through. */
  through: boolean;
  /** The pieces of the file that are there, and where the file ends, once that is known. */
  held: readonly { from: number; to: number }[];
  fileEnd: number | null;
}
