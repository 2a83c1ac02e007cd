/*
 * Feeds stored cues of odd shapes through the effect reader and checks the one EQ band that comes
 * out, then how an older EQ is spread over four bands.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { getCueProcessorNativePayload, normalizeCueProcessorEffects } from './processor-effects';

const eq = (params: unknown, more?: object) => ({ type: 'parametricEq', params, ...more });
const audio = (chain: unknown, more?: object) => ({
  type: 'Audio',
  processorEffects: { chain, ...more },
});

test('one band of the first EQ is heard, whatever a show holds', () => {
  // A frequency of 0 gives the fallback 1000, not the lower limit 20, while a gain of 30 is cut to
  // 18. A Video cue gets the switched-off default, so its gain of 6 is gone.
  const cases: [
    cue: { type: string },
    enabled: boolean,
    frequency: number,
    gain: number,
    q: number,
  ][] = [
    [audio([eq({ frequency: 0, gainDb: 30, q: '' }), eq({ gainDb: 1 })]), true, 1000, 18, 1],
    [audio([{ type: 'delay' }, eq({ frequency: '250', gainDb: -6, q: 50 })]), true, 250, -6, 12],
    [audio([eq({ gainDb: 6 })], { bypass: true }), false, 1000, 6, 1],
    [audio([eq({ gainDb: 6 }, { enabled: false })]), false, 1000, 6, 1],
    [audio([null, 'eq', eq('loud')]), true, 1000, 0, 1],
    [audio('none'), false, 1000, 0, 1],
    [{ ...audio([eq({ gainDb: 6 })]), type: 'Video' }, false, 1000, 0, 1],
  ];
  for (const [cue, enabled, frequency, gainDb, q] of cases) {
    assert.deepEqual(getCueProcessorNativePayload(cue), { enabled, frequency, gainDb, q });
  }
});

test('an EQ of an older show stands in the third band, and unknown effects stay as they are', () => {
  const reverb = { id: 'r', type: 'reverb', enabled: true, params: { room: 3 }, seed: 7 };
  // One stored band is fewer than four, so its gain of 9 is ignored; the outer values fill index 2
  // because their gain isn't 0.
  const cue = audio([eq({ frequency: 300, gainDb: 6, q: 2, bands: [{ gainDb: 9 }] }), reverb]);
  const [first, second] = normalizeCueProcessorEffects(cue)?.chain ?? [];
  assert.deepEqual(
    first?.params.bands?.map(({ frequency, gainDb }) => [frequency, gainDb]),
    [
      [100, 0],
      [400, 0],
      [300, 6],
      [6300, 0],
    ],
  );
  assert.deepEqual(second, reverb);
});
