/*
 * Runs the real ordering and the real store of held cues over a show of equally long cues.
 * Decoding is a stub that succeeds at once and nothing is ever past, so the memory budget alone
 * decides what is held.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openShow } from '../../../../test/support/run-show';
import { createCueDescriber } from './describe-cue';
import { createPrepareInOrder } from './prepare-in-order';
import { createPreparedCues } from './prepared-cues';

test('every beginning is held, and whole files while there is room beside the sound that plays', async () => {
  const { prepared, prepareInOrder, cues } = fill(12, 100);
  const whole = () => prepared.all.filter(({ isWhole }) => isWhole).map(({ cue }) => cue.number);

  await prepareInOrder(cues, [], () => false);
  assert.equal(prepared.all.length, 12);
  // Twelve beginnings of 10 s take 46.1 MB of the 402.7 MB budget; the 356.6 MB left hold nine
  // files of 38.4 MB.
  assert.deepEqual(whole(), ['0', '1', '2', '3', '4', '5', '6', '7', '8']);
  // The same store is filled again: 0, 1 and 2 are shortened before 11, 10 and 9 are completed.
  await prepareInOrder(cues.toReversed(), [], () => false);
  // Sorted as text, so '10' comes before '3'.
  assert.deepEqual(whole().sort(), ['10', '11', '3', '4', '5', '6', '7', '8', '9']);
});

test('of the cues with triggers as many are held as there is room for, stings as long as they last', async () => {
  const { prepared, prepareInOrder, cues } = fill(400, 3);
  await prepareInOrder([], cues, () => false);
  // 384 MB, and 3 s of two channels each.
  assert.equal(prepared.all.length, 349);
});

function fill(count: number, durationSeconds: number) {
  const songs = Array.from({ length: count }, (_, i) => ({
    ...{ number: `${i}`, type: 'Audio', file: `/${i}.wav`, durationSeconds },
  }));
  const { services } = openShow({ cues: songs });
  const prepared = createPreparedCues(services, { ready: async () => {} });
  const { describe } = createCueDescriber(services, { sampleRate: 48_000 });
  return {
    prepared,
    prepareInOrder: createPrepareInOrder(services, prepared),
    cues: services.show.visible.cues.flatMap((cue) => describe(cue) ?? []),
  };
}
