import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openShow } from '../../../../test/support/run-show';
import { createCueDescriber } from './describe-cue';
import { createFillMemory } from './fill-memory';
import { createHeldCues } from './held-cues';

test('every beginning is held, and whole files while there is room beside the sound that plays', async () => {
  const { heldCues, fillMemory, cues } = fill(12, 100);
  const whole = () => heldCues.all.filter(({ isWhole }) => isWhole).map(({ cue }) => cue.number);

  await fillMemory(cues, [], () => false);
  assert.equal(heldCues.all.length, 12);
  assert.deepEqual(whole(), ['0', '1', '2', '3', '4', '5', '6', '7', '8']);
  await fillMemory(cues.toReversed(), [], () => false);
  assert.deepEqual(whole().sort(), ['10', '11', '3', '4', '5', '6', '7', '8', '9']);
});

test('of the cues with triggers as many are held as there is room for, stings as long as they last', async () => {
  const { heldCues, fillMemory, cues } = fill(400, 3);
  await fillMemory([], cues, () => false);
  // 384 MB, and 3 s of two channels each.
  assert.equal(heldCues.all.length, 349);
});

function fill(count: number, durationSeconds: number) {
  const songs = Array.from({ length: count }, (_, i) => ({
    ...{ number: `${i}`, type: 'Audio', file: `/${i}.wav`, durationSeconds },
  }));
  const { services } = openShow({ cues: songs });
  const heldCues = createHeldCues(services, { ready: async () => {} });
  const { describe } = createCueDescriber(services, { sampleRate: 48_000 });
  return {
    heldCues,
    fillMemory: createFillMemory(services, heldCues),
    cues: services.show.visible.cues.flatMap((cue) => describe(cue) ?? []),
  };
}
