import type { Display } from '../platform';

/** Black over a display for the moment in which a window below comes to fill it. */
export interface Curtains {
  /**
   * Covers this display. Nothing happens where the system offers no way. The curtain takes neither
   * the keyboard nor the pointer. It takes the place of one that is there.
   */
  cover(display: Pick<Display, 'bounds' | 'scaleFactor'>): Curtain | undefined;
  end(): void;
}

export interface Curtain {
  /** Resolves when a window has been laid over the same display. It may still have its old look there. */
  readonly filled: Promise<void>;
  /** Comes by itself when late: nobody may be left in the dark, whatever became of the window. */
  end(): void;
}

export const LONGEST_COVER_MS = 2000;
