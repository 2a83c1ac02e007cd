import assert from 'node:assert/strict';
import { test } from 'node:test';
import { equalise, NOTHING_RINGS, peakingCoefficients } from './peaking-filter';

test('a click comes out as from the peaking filter of Web Audio', () => {
  const coefficients = peakingCoefficients({ enabled: true, frequency: 1000, gainDb: 6, q: 1 });
  assert.ok(coefficients);
  const click = Float32Array.of(1, 0, 0, 0, 0);
  equalise(click, new Float32Array(5), 5, coefficients, NOTHING_RINGS);
  // What the browser's own filter renders.
  const expected = [1.04395, 0.08331, 0.07387, 0.06405, 0.05406];
  assert.deepEqual(
    Array.from(click, (sample) => Number(sample.toFixed(5))),
    expected,
  );
});

test('a band that is off or changes nothing leaves the sound alone', () => {
  for (const band of [{}, { enabled: false, gainDb: 6 }, { enabled: true, gainDb: 0 }]) {
    assert.equal(peakingCoefficients(band), null, JSON.stringify(band));
  }
});
