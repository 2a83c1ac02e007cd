/*
 * Checks that findShortRoad answers null, and doesn't throw, for each listed system other than the
 * one that runs the test.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../../../../test/support/clock';
import { findShortRoad } from './short-road';

for (const system of ['linux', 'win32', 'darwin'] as const) {
  const name = `the browser plays where the mixer can't reach the sound of ${system}`;
  // False lets the test run; a text skips it and gives the reason.
  test(name, { skip: system === process.platform && 'here it can' }, async () => {
    const needs = {
      clock: createHandClock(),
      onEndpoints() {},
      onServerBack() {},
      onServerLate() {},
    };
    assert.equal(await findShortRoad(system, needs), null);
  });
}
