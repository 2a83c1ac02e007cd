import assert from 'node:assert/strict';
import { test } from 'node:test';
import { toPixels } from './rect';

test('a display has its own number of pixels, however the browser rounds it', () => {
  for (const [units, scaleFactor, pixels] of [
    [1280, 1.5, 1920],
    [854, 1.5, 1280],
    [1093, 1.25, 1366],
    [1600, 1.2, 1920],
    // The window of a virtual machine.
    [1363, 1, 1363],
  ] as const) {
    const bounds = { x: 0, y: 0, width: units, height: 100 };
    assert.equal(toPixels({ bounds, scaleFactor }).width, pixels, `${units} at ${scaleFactor}`);
  }
});
