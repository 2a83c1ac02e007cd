import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cuesOf } from '../../../../test/support/cue-outline';
import { type Cue, landingOfNewCue } from '../../show-model';
import { resolveDropTarget } from './drop-target';

test('dropped files go beside a row or into a group', () => {
  const cues = cuesOf('a G -b -H --c d e');
  const [top, middle, bottom] = [0.1, 0.5, 0.9];
  const [file] = cuesOf('f');
  const cases: [row: string, y: number, at: number, group: string | undefined, line: string][] = [
    ['a', top, 0, undefined, 'before a'],
    ['a', middle, 0, undefined, 'before a'],
    ['a', bottom, 1, undefined, 'after a'],
    ['G', top, 1, undefined, 'before G'],
    ['G', middle, 5, 'G', 'inside G'],
    // Between the group and what it holds there is no place.
    ['G', bottom, 5, undefined, 'after c'],
    ['b', top, 2, 'G', 'before b'],
    ['b', bottom, 3, 'G', 'after b'],
    ['H', middle, 5, 'H', 'inside H'],
    ['H', bottom, 5, 'G', 'after b'],
    ['d', top, 5, 'H', 'before d'],
    ['d', middle, 5, undefined, 'before d'],
    ['e', top, 6, undefined, 'before e'],
  ];
  for (const [id, y, at, group, line] of cases) {
    const cue = cues.find((row) => row.id === id) as Cue;
    const target = resolveDropTarget(cues, cue, y);
    const landing = landingOfNewCue(cues, file as Cue, target);
    assert.deepEqual(
      [target.row, target.group?.id, `${landing?.place} ${landing?.row.id}`],
      [at, group, line],
      `${id} ${y}`,
    );
  }
});
