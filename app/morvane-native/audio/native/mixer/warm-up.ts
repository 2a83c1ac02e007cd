import { type Passes, WHOLE_FILE } from '../../../../morvane-core/sound/passes';
import { Mixer } from './mixer';
import { SAMPLE_RATE } from './rate';
import { REPORT_LENGTH } from './voice-report';

const BLOCKS = 400;
const LEVELLED: Passes = {
  ...WHOLE_FILE,
  envelope: {
    keyframes: [{ percent: 0, gainDb: -6, interpolation: 'curve' }],
    frames: SAMPLE_RATE,
  },
};

/**
 * Plays through all that voices do, unheard. What runs for the first time is many times slower, and
 * that must not be the first cue.
 */
export function warmUp(): void {
  const mixer = new Mixer();
  const pcm = { samples: new Float32Array(2 * SAMPLE_RATE).fill(0.1), channels: 2 };
  const block = new Float32Array(2 * 512);
  for (let i = 0; i < BLOCKS; i += 1) {
    if (i % 40 === 0) {
      const report = new Float64Array(REPORT_LENGTH);
      mixer.load('a', { pcm, from: 0, last: true, gain: 1, armed: true, report });
      mixer.setLevels('a', [1], [0, 1], 0);
      mixer.start(['a']);
    }
    if (i % 40 === 10) mixer.setLevels('a', [0.5], [0, 0.5], 960);
    if (i % 40 === 20) mixer.setEq('a', { enabled: true, frequency: 1000, gainDb: 3, q: 1 });
    if (i % 40 === 30) mixer.setPasses('a', LEVELLED, 0, i);
    mixer.render(block, 2);
  }
}
