import assert from 'node:assert/strict';
import { test } from 'node:test';
import { besideButton } from './control-cue-menu';

test('the menu of control cues stays beside its button and within the window', () => {
  const menu = { width: 180, height: 150 };
  const room = { width: 1000, height: 600 };
  const cases: [left: number, top: number, place: [left: number, top: number]][] = [
    [20, 300, [128, 300]],
    [20, 500, [128, 442]],
    // Where the panel stands on the right, as in Arabic.
    [880, 300, [692, 300]],
  ];
  for (const [left, top, place] of cases) {
    const found = besideButton({ left, right: left + 100, top }, menu, room);
    assert.deepEqual([found.left, found.top], place);
  }
});
