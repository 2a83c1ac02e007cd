import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Passes, WHOLE_FILE } from '../../../../morvane-core/sound/passes';
import { peakOf } from './loudness';
import { LtcSignal } from './ltc-signal';
import { Mixer } from './mixer';
import { newMonitor } from './monitor';
import type { Pcm } from './pcm-queue';
import { createTimeline } from './timeline';
import { REPORT_LENGTH } from './voice-report';

const BLOCK = 100;
const BLOCKS = 40;
/** Some orders come while nothing else happens. */
const SECOND_ORDER = 13;

/** No two places sound alike. */
const sound = (frames: number): Pcm => ({
  samples: Float32Array.from({ length: 2 * frames }, (_, i) => Math.sin(i * i)),
  channels: 2,
});
const file = sound(BLOCK * BLOCKS);
const loop: Passes = { stretches: [{ from: 50, to: 730, times: null }], again: null };
const envelope: Passes['envelope'] = {
  keyframes: [
    { percent: 0, gainDb: -20, interpolation: 'linear' },
    { percent: 100, gainDb: 0, interpolation: 'curve' },
  ],
  frames: BLOCK * BLOCKS,
};
const eq = { enabled: true, frequency: 200, gainDb: 12, q: 4 };
const atRest = { from: 0, last: false, gain: 1, armed: true };

interface Told {
  report: Float64Array;
  timecode: Float64Array;
  monitor: ReturnType<typeof newMonitor>;
}
type Orders = (mixer: Mixer, told: Told) => void;

/** What happens to a voice that plays, at first and a while later. */
const cases: [what: string, first: Orders, second?: Orders][] = [
  ['nothing', () => {}],
  ['levels on their way', (mixer) => mixer.setLevels('a', [0.2], [0.7, 0.1], 2000)],
  [
    'levels that turn back on their way',
    (mixer) => mixer.setLevels('a', [0.2], [0.7, 0.1], 2000),
    (mixer) => mixer.setLevels('a', [1], [0, 1], 900),
  ],
  ['an equaliser', (mixer) => mixer.setEq('a', eq), (mixer) => mixer.setEq('a', {})],
  [
    'what the equaliser was, while the voice fades out',
    (mixer) => mixer.setEq('a', eq),
    (mixer) => mixer.pause('a'),
  ],
  ['a pause and its end', (mixer) => mixer.pause('a'), (mixer) => mixer.start(['a'])],
  ['removal', (mixer) => mixer.remove('a')],
  ['a jump', (mixer) => mixer.setPasses('a', WHOLE_FILE, 2000, 1)],
  [
    'a loop that is let go',
    (mixer) => mixer.setPasses('a', loop, 600, 1),
    (mixer) => mixer.setPasses('a', WHOLE_FILE, null, 2),
  ],
  ['an envelope', (mixer) => mixer.setPasses('a', { ...WHOLE_FILE, envelope }, null, 1)],
  ['sound that is missing', (mixer) => mixer.setPasses('a', WHOLE_FILE, BLOCK * BLOCKS - 350, 1)],
  [
    'sound that comes just in time',
    (mixer) => mixer.setPasses('a', WHOLE_FILE, BLOCK * (BLOCKS - SECOND_ORDER) - 10, 1),
    (mixer) => mixer.append('a', sound(2000), BLOCK * BLOCKS, true, []),
  ],
  [
    'voices that wait for their levels',
    (mixer, { report }) => {
      mixer.load('b', { ...atRest, pcm: file, report });
      mixer.load('c', { ...atRest, pcm: file, report });
      mixer.setLevels('b', [1], [], 0);
      mixer.start(['b', 'c']);
    },
    (mixer) => mixer.setLevels('c', [0, 1], [], 0),
  ],
  [
    'other sound',
    (mixer, { report }) => mixer.load('a', { ...atRest, pcm: sound(500), armed: false, report }),
  ],
  ['all voices held', (mixer) => mixer.holdVoices(), (mixer) => mixer.letVoicesGo()],
  [
    'timecode',
    (mixer, { timecode: report }) => {
      const rate = { actualFps: 25, nominalFps: 25, dropFrame: false };
      mixer.setTimecode(
        1,
        LtcSignal.of({ ...rate, output: 1, amplitude: 1, startFrame: 7, report }),
      );
    },
    (mixer) => mixer.state.ltc.get(1)?.seek(100, 1),
  ],
  ['a monitor', (mixer, { monitor }) => mixer.watch('a', monitor)],
];

/**
 * What a device plays that is given so many blocks ahead, and what is told all along. Each time it
 * keeps so many frames `more` than before, so that orders also act within a piece.
 */
function play([, first, second]: (typeof cases)[number], ahead: number, more: number) {
  const keptAt = (block: number) => (more * block) % BLOCK;
  let kept = 0;
  const mixer = new Mixer();
  const told: Told = {
    report: new Float64Array(REPORT_LENGTH),
    timecode: new Float64Array(2),
    monitor: newMonitor(),
  };
  const heard: number[] = [];
  const waiting: number[] = [];
  let peak = 0;
  const timeline = createTimeline({
    mixer,
    replaceable: () => ({
      frames: waiting.length / 2 - kept,
      look() {},
      replace: (frames) => void waiting.splice(-2 * frames),
    }),
    tell(now) {
      mixer.tell(now);
      // It falls piece by piece, so it depends on where they begin.
      if (more === 0) peak = peakOf(now.heard, 0);
    },
  });
  timeline.change(() => {
    mixer.load('a', { ...atRest, pcm: file, report: told.report });
    mixer.setLevels('a', [0.5, 0.1], [0.2, 0.5], 0);
    mixer.start(['a']);
  });
  const news: unknown[] = [];
  for (let block = 0; block < BLOCKS; block += 1) {
    kept = keptAt(block);
    timeline.change(() => {
      if (block === 3) first(mixer, told);
      if (block === 3 + SECOND_ORDER) second?.(mixer, told);
    });
    news.push(structuredClone({ ...told, peak }));
    const wanted = 2 * (ahead * BLOCK + keptAt(block + 1));
    while (waiting.length < wanted) {
      const next = new Float32Array(ahead === 1 ? wanted - waiting.length : 2 * BLOCK);
      timeline.render(next, 2);
      waiting.push(...next);
    }
    heard.push(...waiting.splice(0, 2 * BLOCK));
  }
  return { heard, news };
}

test('with each order the mixer is where it would be if it had never been ahead', () => {
  for (const one of cases) {
    for (const more of [0, 37]) {
      const what = `${one[0]}, ${more}`;
      const expected = play(one, 1, more);
      const actual = play(one, 11, more);
      const differs = actual.heard.findIndex((sample, i) => sample !== expected.heard[i]);
      assert.equal(differs, -1, `${what}: differs from frame ${differs >> 1} on`);
      assert.deepEqual(actual.news, expected.news, what);
    }
  }
});

test('an order tells how long it has been silent, so that no end of a sound is taken for silence', () => {
  const silences: number[] = [];
  const mixed = 10 * BLOCK;
  for (const orderAt of [300, 550, 650, 900]) {
    const mixer = new Mixer();
    const timeline = createTimeline({
      mixer,
      replaceable: () => ({
        frames: mixed - orderAt,
        look() {},
        replace: (_, silence) => silences.push(silence),
      }),
      tell() {},
    });
    const report = new Float64Array(REPORT_LENGTH);
    mixer.load('a', { ...atRest, pcm: sound(470), last: true, armed: false, report });
    mixer.setLevels('a', [1], [0, 1], 0);
    for (let at = 0; at < mixed; at += BLOCK) timeline.render(new Float32Array(2 * BLOCK), 2);
    timeline.change(() => {});
  }
  assert.deepEqual(silences, [0, 80, 180, 430]);
});
