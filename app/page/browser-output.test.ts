/*
 * Checks which additions to a device's name still count as that device.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isLabelOf } from './browser-output';

test("a device is found by the browser's label for it", () => {
  const name = 'Speakers (Stage)';
  // A trailing `(Bluetooth)` or USB id is cut off before comparing; `(2)` or a prefix stays and
  // differs.
  const labels = {
    'Speakers (Stage)': true,
    'Speakers (Stage) (0d8c:0014)': true,
    'Speakers (Stage) (Bluetooth)': true,
    'Speakers (Stage) (2)': false,
    'Communications - Speakers (Stage)': false,
  };
  for (const [label, isIt] of Object.entries(labels)) {
    assert.equal(isLabelOf(name, label), isIt, label);
  }
});
