/*
 * Makes the allocation in `weigh` fail, and expects the samples all the same.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { freeSoonAfterUse, newSharedSamples } from './shared-samples';

test('sound is taken also when the machine has hardly any memory left', (t) => {
  t.mock.method(Buffer, 'allocUnsafeSlow', () => {
    throw new RangeError('Array buffer allocation failed');
  });
  // Growing from 16 to 20 bytes calls `weigh` at once.
  const samples = newSharedSamples(1);
  assert.equal(freeSoonAfterUse(samples), samples);
});
