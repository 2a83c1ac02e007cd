/*
 * Checks how length, sample rate and a forced group decide between a whole file and pieces, and
 * how many seconds are asked for at the start.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cuesOf } from '../../../../test/support/cue-outline';
import type { Cue } from '../../show-model';
import { getNativeAudioHybridPreparationPlan } from './whole-or-pieces';

test('what is long, or too much together with others, is played piece by piece', () => {
  // At 96 kHz the bytes decide before the 120 s do: 87 s decode to 66.8 MB, 88 s to 67.6 MB, and
  // the limit is 67.1 MB. An unknown length outranks the forced group in the mode, but not in the
  // startup seconds.
  const cases: [
    seconds: number,
    rate: number,
    isForced: boolean,
    mode: string,
    startupSeconds: number,
  ][] = [
    [119.9, 48_000, false, 'full-file', 30],
    [120, 48_000, false, 'chunked', 10],
    [87, 96_000, false, 'full-file', 30],
    [88, 96_000, false, 'chunked', 10],
    [30, 48_000, true, 'chunked', 6],
    [0, 48_000, true, 'pending-duration', 6],
  ];
  for (const [durationSeconds, rate, isForced, mode, startupSeconds] of cases) {
    const cue = { ...cuesOf('a')[0], type: 'Audio', durationSeconds } as Cue;
    const plan = getNativeAudioHybridPreparationPlan(cue, rate, isForced);
    assert.deepEqual([plan.plannedMode, plan.startupWindowSeconds], [mode, startupSeconds]);
  }
});
