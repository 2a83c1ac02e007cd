import type { Clock } from '../../morvane-core/clock';
import { formatDuration } from '../../morvane-core/time-text';

/** How far a video has come. At its end the player says in any case that it stands at the full length. */
export interface Reach {
  /** To be called every moment, and when the video has been moved. */
  note(): void;
  /** Asked at the end of the video: what is wrong when it has come before its time, else empty. */
  getFault(): string;
}

/**
 * So much may be missing at the end, of a short video less: the length that a file tells isn't
 * exact, and a subtitle may last longer than the film.
 */
const MAY_MISS = { seconds: 5, part: 0.1 };

export function createReach(clock: Clock, video: HTMLVideoElement): Reach {
  let last = { seconds: 0, at: clock.now() };
  return {
    note() {
      last = { seconds: video.currentTime, at: clock.now() };
    },

    getFault() {
      const { duration } = video;
      if (!Number.isFinite(duration)) return '';
      const reached = last.seconds + (clock.now() - last.at) / 1000;
      const mayMiss = Math.min(MAY_MISS.seconds, duration * MAY_MISS.part);
      if (duration - reached <= mayMiss) return '';
      const [end, length] = [reached, duration].map(formatDuration);
      return `It breaks off at ${end} of ${length}, as a file that was copied in part. Copy it again.`;
    },
  };
}
