import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { createHandClock, type HandClock } from '../../../../test/support/clock';
import type { ActiveCue } from '../../playback';
import type { Services } from '../../services';
import type { Cue } from '../../show-model';
import type { Fades } from '..';
import { prepareEnvelope } from './envelope';
import { createFades, type OtherGains } from './fades';
import { movingGains } from './moving-gains';

let clock: HandClock;
let fades: Fades & OtherGains;
let active: { pausedAt: number | null; cue: Cue; player: object };
/** Where the media stands in seconds. */
let media: () => number;
/** What the engine was asked for, and when it gets there. */
let asked: { gain: number; dueMs: number }[];
/** The level of the envelope that is heard: each order takes it on from there, on a straight line. */
let heard: () => number;

beforeEach(() => {
  clock = createHandClock();
  const begin = clock.now();
  media = () => (clock.now() - begin) / 1000;
  asked = [];
  heard = () => movingGains(active as ActiveCue).envelope;
  const refresh = (run: ActiveCue, rampMs: number) => {
    asked.push({ gain: movingGains(run).transportFade, dueMs: clock.now() - begin + rampMs });
    const [from, to, at] = [heard(), movingGains(run).envelope, clock.now()];
    heard = () => from + (to - from) * Math.min(1, (clock.now() - at) / rampMs);
  };
  fades = createFades({
    clock,
    playback: { getMediaSeconds: () => media() },
    mixer: { refresh },
  } as unknown as Services);
});

function run(fields: Partial<Cue>): ActiveCue {
  active = { pausedAt: null, player: {}, cue: { id: 'cue', type: 'Audio', ...fields } as Cue };
  return active as ActiveCue;
}

/** Each level is asked for some time ahead, so it may be off by so much. */
function isAbout(level: number, what: string, tolerance = 0.1): void {
  const { transportFade } = movingGains(active as ActiveCue);
  assert.ok(Math.abs(transportFade - level) <= tolerance, `${what}: ${transportFade}`);
}

test('a fade-in stands still in a pause and goes on from there', async () => {
  const cue = run({ fadeInEnabled: true, fadeInTime: '2' });
  fades.waitForFadeIn(cue);
  fades.beginCueFadeIn(cue);
  await clock.move(1000);
  isAbout(0.5, 'half of it');
  active.pausedAt = clock.now();
  await clock.move(60_000);
  isAbout(0.5, 'in the pause');
  active.pausedAt = null;
  await clock.move(500);
  isAbout(0.75, 'after the pause');
  await clock.move(600);
  isAbout(1, 'at its end', 0);
});

test('a fade-out is silent at the end of the media, wherever the operator has sought', async () => {
  const cue = run({ durationSeconds: 10, fadeOutEnabled: true, fadeOutTime: '4' });
  fades.armNaturalCueFadeOut(cue, 0);
  await clock.move(5000);
  isAbout(1, 'before it', 0);
  // The operator chooses a shorter file for the next time.
  Object.assign(active, { begunAs: { ...active.cue } });
  Object.assign(active.cue, { file: '/other.wav', durationSeconds: 3 });
  await clock.move(3000);
  isAbout(0.5, 'half of it');
  const { now } = clock;
  const soughtAt = now();
  media = () => 2 + (now() - soughtAt) / 1000;
  await clock.move(1000);
  isAbout(1, 'sought back', 0);
  await clock.move(7000);
  isAbout(0, 'at the end', 0);
});

test('a slow fade is a line of few requests, and a seek takes it off that at once', async () => {
  const cue = run({ durationSeconds: 100, fadeOutEnabled: true, fadeOutTime: '100' });
  fades.armNaturalCueFadeOut(cue, 0);
  await clock.move(50_000);
  assert.ok(asked.length > 10 && asked.length < 40, `${asked.length} requests`);
  for (const { gain, dueMs } of asked) assert.ok(Math.abs(gain - (1 - dueMs / 100_000)) < 0.001);

  media = () => 10;
  await clock.move(50);
  isAbout(0.9, 'sought back', 0.01);
  assert.ok((asked.at(-1)?.dueMs ?? Infinity) <= 50_200);
});

test('a stop at the beginning of a slow fade-in makes nothing louder', async () => {
  const cue = run({ fadeInEnabled: true, fadeInTime: '100' });
  fades.waitForFadeIn(cue);
  fades.beginCueFadeIn(cue);
  await clock.move(200);
  fades.rampActiveCueTransportGain(cue, 0, 2);
  isAbout(0.002, 'as the stop begins', 0.001);
});

test('a fade-out longer than what is played takes all of it; a loop has none', async () => {
  const short = run({ durationSeconds: 4, fadeOutEnabled: true, fadeOutTime: '60' });
  media = () => 2;
  fades.armNaturalCueFadeOut(short, 2);
  await clock.move(50);
  isAbout(1, 'at its beginning');
  media = () => 3;
  await clock.move(50);
  isAbout(0.5, 'half of it');

  const endless = { fadeOutEnabled: true, fadeOutTime: '4', loopEnabled: true };
  fades.armNaturalCueFadeOut(run({ durationSeconds: 4, ...endless }), 0);
  await clock.move(50);
  isAbout(1, 'in a loop', 0);
});

test('a stop fade goes on from where the others are, and tells whether it got to its end', async () => {
  const cue = run({ fadeInEnabled: true, fadeInTime: '2' });
  fades.waitForFadeIn(cue);
  fades.beginCueFadeIn(cue);
  await clock.move(1000);
  const ends: boolean[] = [];
  fades.rampActiveCueTransportGain(cue, 0, 10).then((reached) => ends.push(reached));
  await clock.move(5000);
  isAbout(0.25, 'half of the first');
  fades.rampActiveCueTransportGain(cue, 0, 1).then((reached) => ends.push(reached));
  await clock.move(1100);
  isAbout(0, 'at the end of the second', 0);
  fades.rampActiveCueTransportGain(cue, 1, 1).then((reached) => ends.push(reached));
  fades.endAll(cue);
  await clock.move(0);
  assert.deepEqual(ends, [false, true, false]);
});

test("the page's own player meets an envelope at each keyframe, and after a seek at once", async () => {
  const isHeard = (gain: number, what: string) =>
    assert.ok(Math.abs(heard() - gain) < 0.002, `${what}: ${heard()}, not ${gain}`);
  const dbAt = (percent: number, gainDb: number) =>
    ({ id: `${percent} ${gainDb}`, percent, gainDb, interpolation: 'linear' }) as const;
  const keyframes = [dbAt(0, -60), dbAt(1, 0), dbAt(50, 0), dbAt(50, -20), dbAt(100, -10)];
  const cue = run({ durationSeconds: 10, cueEditorGainEnvelope: { keyframes } });
  prepareEnvelope(cue, 0);
  isHeard(0, 'at the beginning');
  fades.followEnvelope(cue);
  await clock.move(100);
  isHeard(1, 'at the second point');
  const { length } = asked;
  await clock.move(4880);
  assert.equal(asked.length, length, 'nothing moves, so nothing is asked for');
  isHeard(1, 'before the step');
  await clock.move(60);
  isHeard(0.1, 'behind the step');

  media = () => 3;
  fades.followEnvelope(cue);
  await clock.move(20);
  isHeard(1, 'sought back');
  await clock.move(25);
  media = () => 7.5;
  fades.followEnvelope(cue);
  // The next step comes on the way.
  await clock.move(20);
  isHeard(10 ** (-15 / 20), 'sought on');
});

test('a cue is lowered on one line with its fade, and also while it is paused', async () => {
  const cue = run({ durationSeconds: 60 });
  fades.rampActiveCueTransportGain(cue, 0, 4);
  fades.rampDuck(cue, 0.5, 2);
  await clock.move(1000);
  isAbout(0.75, 'the fade');
  assert.ok(Math.abs(movingGains(cue).duck - 0.75) < 0.05, `${movingGains(cue).duck}`);
  active.pausedAt = clock.now();
  await clock.move(1500);
  isAbout(0.75, 'the fade in the pause');
  assert.equal(movingGains(cue).duck, 0.5);
});
