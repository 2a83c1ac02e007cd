import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openShow } from '../../../../test/support/run-show';
import { getNativeAudioHybridPreparationPlan, getWantedSounds } from './preparation-plan';
import { createPrepareInOrder } from './prepare-in-order';
import { createPreparedCues } from './prepared-cues';

test('every beginning is held, and whole files while there is room beside the sound that plays', async () => {
  const songs = Array.from({ length: 12 }, (_, i) => ({
    ...{ number: `${i}`, type: 'Audio', file: `/${i}.wav`, durationSeconds: 100 },
  }));
  const { services, cue } = openShow({ cues: songs });
  const prepared = createPreparedCues(services, { ready: async () => {} });
  const prepareInOrder = createPrepareInOrder(services, prepared);
  const cues = songs.map(({ number }) => {
    const plan = getNativeAudioHybridPreparationPlan(cue(number));
    return { key: number, cue: cue(number), plan, ...getWantedSounds(cue(number), plan, 0) };
  });
  const whole = () => prepared.all.filter(({ isWhole }) => isWhole).map(({ key }) => key);

  await prepareInOrder(cues, () => false);
  assert.equal(prepared.all.length, 12);
  assert.deepEqual(whole(), ['0', '1', '2', '3', '4', '5', '6', '7', '8']);
  await prepareInOrder(cues.toReversed(), () => false);
  assert.deepEqual(whole().sort(), ['10', '11', '3', '4', '5', '6', '7', '8', '9']);
});
