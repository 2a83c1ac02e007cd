import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cuesOf } from '../../../../test/support/cue-outline';
import type { Cue } from '../../show-model';
import { resolveDropTarget } from './drop-target';

test('dropped files go beside a row or into a group', () => {
  const cues = cuesOf('a G -b -H --c d e');
  const [top, middle, bottom] = [0.1, 0.5, 0.9];
  const cases: [row: string, y: number, at: number, group: string | undefined][] = [
    ['a', top, 0, undefined],
    ['a', middle, 0, undefined],
    ['a', bottom, 1, undefined],
    ['G', top, 1, undefined],
    ['G', middle, 5, 'G'],
    // Between the group and what it holds there is no place.
    ['G', bottom, 5, undefined],
    ['b', top, 2, 'G'],
    ['b', bottom, 3, 'G'],
    ['H', middle, 5, 'H'],
    ['H', bottom, 5, 'G'],
    ['d', top, 5, 'H'],
    ['d', middle, 5, undefined],
    ['e', top, 6, undefined],
  ];
  for (const [id, y, at, group] of cases) {
    const cue = cues.find((row) => row.id === id) as Cue;
    const target = resolveDropTarget(cues, cue, y);
    assert.deepEqual([target.row, target.group?.id], [at, group], `${id} ${y}`);
  }
});
