import { type Passes, WHOLE_FILE } from '../../../../morvane-core/sound/passes';
import { Mixer } from './mixer';
import { SAMPLE_RATE } from './rate';
import { createTimeline } from './timeline';
import { REPORT_LENGTH } from './voice-report';

const BLOCKS = 400;
const BLOCK = 512;
const AHEAD = 8 * BLOCK;
const LEVELLED: Passes = {
  ...WHOLE_FILE,
  envelope: {
    keyframes: [{ percent: 0, gainDb: -6, interpolation: 'curve' }],
    frames: SAMPLE_RATE,
  },
};

/**
 * The first order has to stay first: it loads and starts the voice that the others act on.
 */
const ORDERS: ((mixer: Mixer) => void)[] = [
  (mixer) => {
    const pcm = { samples: new Float32Array(2 * SAMPLE_RATE).fill(0.1), channels: 2 };
    const report = new Float64Array(REPORT_LENGTH);
    mixer.load('a', { pcm, from: 0, last: true, gain: 1, armed: true, report });
    mixer.setLevels('a', [1], [0, 1], 0);
    mixer.start(['a']);
  },
  (mixer) => mixer.setLevels('a', [0.5], [0, 0.5], 960),
  (mixer) => mixer.setEq('a', { enabled: true, frequency: 1000, gainDb: 3, q: 1 }),
  (mixer) => mixer.setPasses('a', LEVELLED, 0, 1),
];

/**
 * Plays through all that voices do, unheard, and goes back for each order. What runs for the first time
 * is many times slower, and that must not be the first cue.
 */
export function warmUp(): void {
  const mixer = new Mixer();
  let waiting = 0;
  const { change, render } = createTimeline({
    mixer,
    replaceable: () => ({
      frames: waiting,
      look() {},
      replace(frames) {
        waiting -= frames;
      },
    }),
    tell: (now) => mixer.tell(now),
  });
  const block = new Float32Array(2 * BLOCK);
  for (let i = 0; i < BLOCKS; i += 1) {
    // Every tenth block brings an order: i = 0 loads, 10 sets levels, 20 the EQ, 30 the passes,
    // and 40 loads again.
    if (i % 10 === 0) change(() => ORDERS[(i / 10) % ORDERS.length]?.(mixer));
    for (; waiting < AHEAD; waiting += BLOCK) render(block, 2);
    waiting -= BLOCK;
  }
}
