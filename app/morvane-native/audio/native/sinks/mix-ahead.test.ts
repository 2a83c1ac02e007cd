/*
 * Drives the mix-ahead with a hand-moved clock and a silent source, and checks its lead in blocks
 * after each step. The steps share one state, so their order matters.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../../../../test/support/clock';
import { framesOf } from '../mixer/rate';
import { BLOCK, createMixAhead } from './mix-ahead';

test('sound is mixed further ahead after a gap, a close call and while it sounds', async () => {
  const clock = createHandClock();
  let voices = 0;
  const ahead = createMixAhead({
    clock,
    source: { render() {}, voices: () => voices, lost() {} },
    channels: 2,
    write() {},
  });
  ahead.begin();
  async function play(heard: number, ms: number, fillsEachMs = 5) {
    voices = heard;
    for (let played = 0; played < ms; played += fillsEachMs) {
      await clock.move(fillsEachMs);
      // At 5 ms this is 240 + 256 = 496 frames, room for one block.
      ahead.fill(framesOf(fillsEachMs) + BLOCK, false);
    }
  }

  // Half of a lead of 8 blocks is 1024 frames; 25 ms are 1200, so that fill counts as close and
  // adds a block. The 4 in 9 + 4 is the reserve for lasting sound.
  const steps: [what: string, happens: () => unknown, blocks: number][] = [
    ['nothing sounds', () => play(0, 100), 4],
    ['a gap', () => ahead.fill(BLOCK, true), 8],
    ['half of a pause that would be heard', () => play(0, 25, 25), 9],
    ['sound that begins', () => play(1, 50), 9],
    ['sound that lasts', () => play(1, 200), 9 + 4],
    ['a short pause', () => play(0, 500), 9 + 4],
    ['silence', () => play(0, 1600), 9],
    ['long silence', () => play(0, 10_000), 4],
  ];
  for (const [what, happens, blocks] of steps) {
    await happens();
    assert.equal(ahead.lead / BLOCK, blocks, what);
  }
  assert.equal(ahead.gaps, 1);
});
