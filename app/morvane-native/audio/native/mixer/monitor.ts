import { hear, type LastHeard, peakOf } from './loudness';

export const MONITOR_LENGTH = 4096;
/** What is mixed ahead has its place beside what the monitor shows. */
const KEPT = 4 * MONITOR_LENGTH;

/** The newest sound of one voice behind its equaliser, for others to look at while it plays. */
export interface Monitor {
  /** Frames heard so far, the peak before the equaliser, and the one behind it. */
  numbers: Float64Array;
  /** The last `MONITOR_LENGTH` frames; each overwrites the oldest one. */
  left: Float32Array;
  right: Float32Array;
}

export function newMonitor(): Monitor {
  const memory = (bytes: number) => new SharedArrayBuffer(bytes);
  return {
    numbers: new Float64Array(memory(8 * 3)),
    left: new Float32Array(memory(4 * MONITOR_LENGTH)),
    right: new Float32Array(memory(4 * MONITOR_LENGTH)),
  };
}

/** How far a voice has been listened to. */
export interface Listened {
  readonly frames: number;
  readonly before: LastHeard;
  readonly behind: LastHeard;
}

export const UNHEARD: Listened = { frames: 0, before: [], behind: [] };

/** Fills a monitor, with sound that may be mixed anew until it is shown. */
export class MonitorWriter {
  #left = new Float32Array(KEPT);
  #right = new Float32Array(KEPT);
  #shown = 0;

  constructor(readonly monitor: Monitor) {}

  hearBefore(listened: Listened, count: number, left: Float32Array, right: Float32Array): Listened {
    return { ...listened, before: hear(listened.before, count, [left, right]) };
  }

  hearBehind(listened: Listened, count: number, left: Float32Array, right: Float32Array): Listened {
    const { frames, behind } = listened;
    for (let i = 0; i < count; i += 1) {
      const place = (frames + i) % KEPT;
      this.#left[place] = left[i] as number;
      this.#right[place] = right[i] as number;
    }
    return { ...listened, frames: frames + count, behind: hear(behind, count, [left, right]) };
  }

  show({ frames, before, behind }: Listened): void {
    const { numbers, left, right } = this.monitor;
    for (let at = Math.max(this.#shown, frames - MONITOR_LENGTH); at < frames; at += 1) {
      left[at % MONITOR_LENGTH] = this.#left[at % KEPT] as number;
      right[at % MONITOR_LENGTH] = this.#right[at % KEPT] as number;
    }
    this.#shown = frames;
    numbers[0] = frames;
    numbers[1] = Math.max(peakOf(before, 0), peakOf(before, 1));
    numbers[2] = Math.max(peakOf(behind, 0), peakOf(behind, 1));
  }
}
