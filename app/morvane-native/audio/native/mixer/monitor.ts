import { LevelMeter } from './level-meter';

export const MONITOR_LENGTH = 4096;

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

/** Fills a monitor. */
export class MonitorWriter {
  #before = [new LevelMeter(), new LevelMeter()];
  #behind = [new LevelMeter(), new LevelMeter()];

  constructor(readonly monitor: Monitor) {}

  hearBefore(count: number, left: Float32Array, right: Float32Array): void {
    this.monitor.numbers[1] = hear(this.#before, count, left, right);
  }

  hearBehind(count: number, left: Float32Array, right: Float32Array): void {
    const { numbers } = this.monitor;
    const heard = numbers[0] ?? 0;
    for (let i = 0; i < count; i += 1) {
      const place = (heard + i) % MONITOR_LENGTH;
      this.monitor.left[place] = left[i] as number;
      this.monitor.right[place] = right[i] as number;
    }
    numbers[0] = heard + count;
    numbers[2] = hear(this.#behind, count, left, right);
  }
}

/** Answers the louder side's peak. */
function hear(meters: LevelMeter[], count: number, ...sides: Float32Array[]): number {
  return Math.max(
    ...meters.map((meter, i) => {
      meter.hear(sides[i] as Float32Array, count);
      return meter.peak;
    }),
  );
}
