import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cuesOf } from '../../../../test/support/cue-outline';
import type { Cue } from '../cue/cue';
import {
  assignCueToGroup,
  getCueSubtreeEntries,
  getCuesHiddenByCollapse,
  getGroupLastChildIndex,
  getPlayableGroupChildren,
} from './group-tree';

const ids = (cues: Iterable<Cue>) => [...cues].map((cue) => cue.id).join('');
const byId = (cues: readonly Cue[], id: string) => cues.find((cue) => cue.id === id) as Cue;

test('a group holds its children and theirs', () => {
  const cues = cuesOf('a G -b -S -H --c d', { b: { armed: false }, S: { type: 'Section' } });
  const group = byId(cues, 'G');
  assert.equal(ids(getCueSubtreeEntries(group, cues)), 'GbSHc');
  assert.equal(getGroupLastChildIndex(group, cues), 5);
  assert.equal(ids(getPlayableGroupChildren(group, cues)), 'H');
});

test('a folded group hides all that it holds', () => {
  const cues = cuesOf('G -a -H --b c I -d', { G: { collapsed: true }, c: { collapsed: true } });
  assert.equal(ids(getCuesHiddenByCollapse(cues)), 'aHb');
});

test('groups nest five deep', () => {
  const cues = cuesOf('A -B --C ---D ----E -----x y Y Z -z -W');
  const cases: [cue: string, group: string, fits: boolean][] = [
    ['y', 'E', true],
    ['Y', 'E', false],
    ['Y', 'D', true],
    ['Z', 'D', false],
    ['Z', 'C', true],
    ['A', 'D', false],
    ['A', 'A', false],
    ['Y', 'y', false],
  ];
  for (const [cue, group, fits] of cases) {
    const link = assignCueToGroup(byId(cues, cue), byId(cues, group), cues);
    assert.equal(link?.parentId, fits ? group : undefined, `${cue} into ${group}`);
  }
});
