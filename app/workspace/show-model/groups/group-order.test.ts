/*
 * Checks how rows of cues are sorted into groups, on small lists written as outline texts. The
 * cases build cues from an outline, override single fields, run one of the two functions, lay the
 * answered fields over the cues and compare the outline read back. Edited lists may have rows
 * moved; loaded ones only get links and levels.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cuesOf, outlineOf } from '../../../../test/support/cue-outline';
import type { Cue, CueFields } from '../cue/cue';
import { linkLoadedRows, normalizeAndCompactGroupOrder } from './group-order';

const unlinked = { parentId: undefined, parentNumber: undefined };

test('an edited list comes into its normal form', () => {
  // In the sixth case G and H hold each other: G stands first, so it loses its link and the rest
  // hangs below it as G, H, x.
  const cases: [rows: string, fields: Record<string, Partial<Cue>>, arranged: string][] = [
    ['b G -a -H --c -d e', {}, 'b G -a -d -H --c e'],
    ['a G b', { a: { parentId: 'G' } }, 'G -a b'],
    ['a G', { a: { parentId: 'gone', parentNumber: 'G' } }, 'G -a'],
    ['G -a b', { a: { parentId: 'gone', parentNumber: 'gone' } }, 'G a b'],
    ['a G', { a: { parentIndex: 1 } }, 'G -a'],
    ['x G H', { G: { parentId: 'H' }, H: { parentId: 'G' }, x: { parentId: 'H' } }, 'G -H --x'],
    ['G', { G: { parentId: 'G' } }, 'G'],
    ['G -a', { a: { parentNumber: 'old', level: 5 } }, 'G -a'],
  ];
  for (const [rows, fields, arranged] of cases) {
    const { cues, fields: changes } = normalizeAndCompactGroupOrder(cuesOf(rows, fields));
    assert.equal(outlineOf(changed(cues, changes)), arranged, rows);
  }
});

test('what is in its normal form stays untouched', () => {
  const cues = cuesOf('a G -b -H --c -I --J ---d e');
  const arranged = normalizeAndCompactGroupOrder(cues);
  assert.deepEqual(arranged.cues, cues);
  assert.equal(arranged.fields.size, 0);
});

test('a loaded list gets its links where it stands', () => {
  // Spreads the text into single characters, so ids here must be one letter long.
  const levelsAlone = (ids: string) =>
    Object.fromEntries([...ids].map((id) => [id, unlinked])) as Record<string, Partial<Cue>>;
  // In the second case b is no group, so a at level 2 finds only G at level 0 and goes to the top.
  const cases: [rows: string, fields: Record<string, Partial<Cue>>, linked: string][] = [
    ['a G -b -H --c -d e', levelsAlone('abcdeGH'), 'a G -b -H --c -d e'],
    ['G -b --a', levelsAlone('abG'), 'G -b a'],
    ['a -b', levelsAlone('ab'), 'a b'],
    ['G -a', { a: { ...unlinked, parentIndex: 0, level: 3 } }, 'G -a'],
    ['G -a', { a: { ...unlinked, level: 'deep' as unknown as number } }, 'G a'],
  ];
  for (const [rows, fields, linked] of cases) {
    const cues = cuesOf(rows, fields);
    assert.equal(outlineOf(changed(cues, linkLoadedRows(cues))), linked, rows);
  }
});

test('groups nested deeper than any level stay together', () => {
  const letters = [...'ABCDEFGHIJKL'];
  const cues = letters.map((id, at) => ({ ...cuesOf(id)[0], parentId: letters[at - 1] }) as Cue);
  // Reversed, each group stands before its parent, so the order must come from the links alone.
  const arranged = normalizeAndCompactGroupOrder(cues.toReversed());
  const levels = changed(arranged.cues, arranged.fields).map((cue) => cue.level);
  assert.deepEqual(
    arranged.cues.map((cue) => cue.id),
    letters,
  );
  assert.deepEqual(levels, [0, 1, 2, 3, 4, 5, 6, 7, 8, 8, 8, 8]);
});

/**
 * An `undefined` among the fields overwrites the old link; that is how a link is cleared.
 */
function changed(cues: readonly Cue[], fields: ReadonlyMap<Cue, CueFields>): Cue[] {
  return cues.map((cue) => ({ ...cue, ...fields.get(cue) }));
}
