import assert from 'node:assert/strict';
import test from 'node:test';
import { PeakBlocks, peaksOfParts } from './peak-blocks';

test('peaks stay where they are, however long the sound is', () => {
  for (const frames of [10, 65_536, 65_537, 1_000_000]) {
    const blocks = new PeakBlocks(2);
    const low = Math.floor(frames * 0.31);
    const high = Math.floor(frames * 0.85);
    const sound = new Int16Array(2 * frames);
    sound[2 * low] = -500;
    sound[2 * high + 1] = 250;
    // In pieces that end in the middle of blocks.
    for (let at = 0; at < sound.length; at += 2 * 777) blocks.add(sound.subarray(at, at + 2 * 777));

    const peaks = blocks.result();
    assert.equal(peaks.frames, frames);
    const tenths = [...peaksOfParts(peaks, 10)];
    const expected = Array(20).fill(0);
    expected[2 * 3] = -500;
    expected[2 * 8 + 1] = 250;
    assert.deepEqual(tenths, expected, `${frames} frames`);
  }
});
