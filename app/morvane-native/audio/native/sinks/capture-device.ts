/*
 * Offers a single made-up endpoint and pulls sound from the source by the clock instead of by a
 * device's demand. Whatever is rendered goes to `write`, which drops it when no file was named.
 */
import type { Clock } from '../../../../morvane-core/clock';
import { framesOf, SAMPLE_RATE } from '../mixer/rate';
import type { Capture } from './capture-switches';
import { type Endpoint, endpointId, type OutputDevices } from './output-devices';
import { createWavFile } from './wav-file';

const PERIOD_MS = 5;

/** One endpoint that plays in real time into a file, or to nobody. */
export function createCaptureDevice(
  clock: Pick<Clock, 'now' | 'every'>,
  { file, outputs }: Capture,
): OutputDevices {
  const endpoint: Endpoint = {
    id: endpointId('output', '00000000ca97000000000000'),
    name: 'Audio capture',
    direction: 'output',
    isDefault: true,
    channels: outputs,
  };
  const write = file === undefined ? () => {} : createWavFile(file, outputs, SAMPLE_RATE);

  return {
    endpoints: async () => [endpoint],
    async open(_endpoint, source) {
      let stop = () => {};

      function start(): void {
        const began = clock.now();
        let played = 0;
        stop = clock.every(PERIOD_MS, () => {
          // Counted from the start, not from the last tick, so late ticks and rounding don't add
          // up: at 48000 Hz, ticks after 5 and 12 ms take 240 and then 336 frames.
          const due = Math.floor(((clock.now() - began) * SAMPLE_RATE) / 1000) - played;
          const block = new Float32Array(due * outputs);
          source.render(block, outputs);
          write(block);
          played += due;
        });
      }

      return {
        lead: framesOf(PERIOD_MS),
        gaps: 0,
        async start() {
          // A second start would otherwise leave the earlier timer running, and both would render.
          stop();
          start();
        },
        stop: () => stop(),
        close: () => stop(),
      };
    },
  };
}
