import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cuesOf } from '../../../../test/support/cue-outline';
import { type Cue, type CueSelection, selectOnly } from '../../show-model';
import { clickRow, rowByOffset, selectAll } from './selection';

const rows = cuesOf('a b c d e');
const find = (id: string) => rows.find((cue) => cue.id === id) as Cue;
const none = selectOnly(null);

/** "bcD" with the current cue in capitals. */
function textOf({ current, cues }: CueSelection): string {
  return cues.map((cue) => (cue === current ? cue.id.toUpperCase() : cue.id)).join('');
}

test('clicks select, extend and toggle', () => {
  // "+" stands before a click with Ctrl, ">" before one with Shift.
  const cases: [clicks: string, selection: string][] = [
    ['b', 'B'],
    ['>c', 'C'],
    ['b >d', 'bcD'],
    ['b >d >a', 'Ab'],
    ['d >b +e', 'bcdE'],
    ['b +d', 'bD'],
    ['b +d +d', 'B'],
    ['b +d +b', 'D'],
    ['b +b', ''],
    ['b +b >d', 'bcD'],
    ['b >d a', 'A'],
  ];
  for (const [clicks, expected] of cases) {
    let selection = none;
    for (const click of clicks.split(' ')) {
      const keys = { shiftKey: click[0] === '>', ctrlKey: click[0] === '+', metaKey: false };
      selection = clickRow(selection, find(click.at(-1) ?? ''), rows, keys);
    }
    assert.equal(textOf(selection), expected, clicks);
  }
});

test('only rows that can be seen are selected by ranges, all and steps', () => {
  const seen = rows.filter(({ id }) => id !== 'c');
  const from = selectOnly(find('b'));
  const shift = { shiftKey: true, ctrlKey: true, metaKey: false };
  assert.equal(textOf(clickRow(from, find('d'), seen, shift)), 'bD');
  assert.equal(textOf(clickRow(selectOnly(find('c')), find('d'), seen, shift)), 'D');
  assert.equal(textOf(selectAll(from, seen)), 'aBde');
  assert.equal(textOf(selectAll(selectOnly(find('c')), seen)), 'Abde');
  assert.equal(textOf(selectAll(from, [])), '');

  const steps: [current: string | null, offset: number, next: string | undefined][] = [
    ['b', 1, 'd'],
    ['e', 1, 'e'],
    ['a', -1, 'a'],
    [null, 1, 'a'],
    ['c', -1, 'e'],
  ];
  for (const [current, offset, next] of steps) {
    const cue = current === null ? null : find(current);
    assert.equal(rowByOffset(cue, seen, offset)?.id, next, `${current} ${offset}`);
  }
  assert.equal(rowByOffset(null, [], 1), undefined);
});
