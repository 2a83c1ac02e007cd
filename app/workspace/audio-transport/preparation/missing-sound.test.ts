import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Passes } from '../../../bridge/requests/passes';
import { toFrame } from '../../../morvane-core/sound/passes';
import { findMissingSound } from './missing-sound';

const AHEAD = toFrame(30);
const stretch = (from: number, to: number | null, times: number | null = 1) => ({
  from: toFrame(from),
  to: to === null ? null : toFrame(to),
  times,
});

test('what is heard next is fetched, also behind a turn, and behind a loop that may be let go', () => {
  const whole: Passes = { stretches: [stretch(0, null)], again: null };
  const loop: Passes = { stretches: [stretch(0, 110), stretch(20, 110)], again: 1 };
  const endless: Passes = { stretches: [stretch(0, null)], again: 0 };
  const marked: Passes = { stretches: [stretch(40, 41, null), stretch(41, null)], again: null };
  const counted: Passes = { stretches: [stretch(0, 10, 3), stretch(10, null)], again: null };
  type Case = [
    what: string,
    passes: Passes,
    at: number,
    held: [from: number, to: number][],
    missing: [from: number, to: number, after: number] | null,
  ];
  const cases: Case[] = [
    ['the rest', whole, 5, [[0, 10]], [10, Number.POSITIVE_INFINITY, 5]],
    [
      'up to what is there',
      whole,
      5,
      [
        [0, 10],
        [30, 60],
      ],
      [10, 30, 5],
    ],
    [
      'enough',
      whole,
      5,
      [
        [0, 10],
        [10, 40],
      ],
      null,
    ],
    ['the end of the file', whole, 95, [[80, 100]], null],
    ['the beginning of the loop', loop, 100, [[80, 110]], [20, 80, 10]],
    ['the same behind the end of the file', endless, 95, [[80, 100]], [0, 80, 5]],
    ['behind an endless marker', marked, 40.5, [[40, 41]], [41, Number.POSITIVE_INFINITY, 0.5]],
    [
      'not before counted repeats are over',
      counted,
      5,
      [[0, 10]],
      [10, Number.POSITIVE_INFINITY, 25],
    ],
  ];
  for (const [what, passes, at, held, missing] of cases) {
    const place = {
      seconds: at,
      duration: 0,
      stretch: 0,
      made: 0,
      turns: 0,
      through: false,
      held: held.map(([from, to]) => ({ from: toFrame(from), to: toFrame(to) })),
    };
    const wanted = missing && {
      from: toFrame(missing[0]),
      to: toFrame(missing[1]),
      after: toFrame(missing[2]),
    };
    const fileEnd = what.endsWith('the end of the file') ? toFrame(100) : null;
    assert.deepEqual(findMissingSound(passes, { ...place, fileEnd }, AHEAD), wanted, what);
  }
});
