import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cuesOf, outlineOf } from '../../../../test/support/cue-outline';
import type { Cue } from '../cue/cue';
import { normalizeAndCompactGroupOrder } from '../groups/group-order';
import { landingOfRow } from './landing';
import { type DropPlace, moveRows } from './move-rows';

test('a dropped row lands where the operator points, with all that it holds', () => {
  const nested = 'a G -b -H --c -d e';
  const deep = 'A -B --C ---D ----E -----F ------I -------J --------x K -k';
  const cases: [
    rows: string,
    move: [string, DropPlace, string],
    arranged: string | null,
    line?: string,
  ][] = [
    ['a b c', ['a', 'after', 'b'], 'b a c', 'after b'],
    ['a b c', ['c', 'before', 'a'], 'c a b', 'before a'],
    [nested, ['a', 'after', 'G'], 'G -b -d -H --c a e', 'after c'],
    [nested, ['a', 'inside', 'G'], 'G -b -d -a -H --c e', 'inside G'],
    [nested, ['a', 'after', 'H'], 'G -b -a -d -H --c e', 'after b'],
    [nested, ['a', 'before', 'c'], 'G -b -d -H --a --c e', 'before c'],
    [nested, ['H', 'after', 'e'], 'a G -b -d e H -c', 'after e'],
    [nested, ['G', 'after', 'e'], 'a e G -b -d -H --c', 'after e'],
    [nested, ['e', 'inside', 'a'], null],
    [nested, ['G', 'inside', 'H'], null],
    [nested, ['G', 'before', 'c'], null],
    [nested, ['G', 'after', 'G'], null],
    [deep, ['k', 'after', 'x'], deep.replace('x K -k', 'x --------k K'), 'after x'],
    [deep, ['K', 'after', 'x'], null],
  ];
  for (const [rows, [dragged, place, target], arranged, line] of cases) {
    const cues = cuesOf(rows);
    const [from, to] = [dragged, target].map((id) => cues.find((cue) => cue.id === id) as Cue);
    const what = `${rows}: ${dragged} ${place} ${target}`;
    const moved = moveRows(cues, from as Cue, to as Cue, place);
    const after = moved?.cues.map((cue) => (cue === from ? { ...cue, ...moved.link } : cue));
    const normal = after && normalizeAndCompactGroupOrder(after);
    assert.equal(
      normal ? outlineOf(normal.cues.map((cue) => ({ ...cue, ...normal.fields.get(cue) }))) : null,
      arranged,
      what,
    );
    const landing = landingOfRow(cues, from as Cue, to as Cue, place);
    assert.equal(landing ? `${landing.place} ${landing.row.id}` : undefined, line, what);
  }
});
