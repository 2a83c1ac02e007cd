import type { Clock } from '../../../../morvane-core/clock';
import type { Sink } from '../sinks/output-devices';

/** Devices that another one has followed. Each plays what waits in it to its end, and is closed then. */
export interface LeftDevices {
  /** `rest` is what still fades out there. */
  add(sink: Sink, rest: Float32Array): void;
  /** What such a device plays next. */
  render(sink: Sink, target: Float32Array): void;
  /** Closes them at once. */
  end(): void;
}

export function createLeftDevices(clock: Clock, playsOnMs: number): LeftDevices {
  const rests = new Map<Sink, Float32Array>();

  function close(sink: Sink): void {
    if (rests.delete(sink)) sink.close();
  }

  return {
    add(sink, rest) {
      rests.set(sink, rest);
      clock.after(playsOnMs, () => close(sink));
    },
    render(sink, target) {
      const rest = rests.get(sink) ?? new Float32Array();
      target.fill(0);
      target.set(rest.subarray(0, target.length));
      if (rests.has(sink)) rests.set(sink, rest.subarray(target.length));
    },
    end() {
      for (const sink of [...rests.keys()]) close(sink);
    },
  };
}
