import assert from 'node:assert/strict';
import { test } from 'node:test';
import { getStayingRows } from './arrange-rows';

test('as few rows move as possible, and never the one that is being written in', () => {
  // Capital letters are new rows, and "!" stands behind the fixed one.
  const cases: [before: string, after: string, staying: string][] = [
    ['abcde', 'abcde', 'abcde'],
    ['abcde', 'bcdea', 'bcde'],
    ['abcde', 'eabcd', 'abcd'],
    ['abcde', 'adebc', 'abc'],
    ['abcde', 'abXYcde', 'abcde'],
    ['abcde', 'ace', 'ace'],
    ['abcde', 'bcdea!', 'a'],
    ['abcde', 'bc!dea', 'bcde'],
    ['abcde', 'e!abcd', 'e'],
    ['', 'XY', ''],
  ];
  for (const [before, after, staying] of cases) {
    const rows = after.replace('!', '');
    const places = [...rows].map((row) => (before.includes(row) ? before.indexOf(row) : undefined));
    const stays = [...getStayingRows(places, after.indexOf('!') - 1)].sort((a, b) => a - b);
    const what = `${before} to ${after}`;
    assert.equal(stays.map((row) => rows[row]).join(''), staying, what);
  }
});
