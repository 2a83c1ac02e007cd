import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../../../test/support/clock';
import type { Run } from '../run/run';
import { createPlaces, type Place } from './places';

/** The cards after a drawing, and where they were scrolled to right before it. */
type Drawing = [ms: number, cards: string, scrolledTo?: string];

test('a card that stands where another one did takes no press for half a second', async () => {
  const runs = new Map([...'abcde'].map((name) => [name, { id: name } as unknown as Run]));
  /** Each card is 10 pixels high. What stands before the bar is scrolled out of sight. */
  const placesOf = (cards: string): Place[] =>
    [...cards.replace('|', '')].flatMap((name, at) => {
      const run = runs.get(name);
      const top = 10 * (at - Math.max(0, cards.indexOf('|')));
      return run ? { run, top, bottom: top + 10 } : [];
    });
  /** Cards from 0 s on, and later ones. Which take no press then? */
  const cases: [what: string, later: Drawing[], unsettled: string, first?: string][] = [
    ['they have always stood there', [[100, 'ab']], ''],
    ['one comes at the end', [[100, 'abc']], ''],
    ['the first one ends', [[100, 'b']], 'b'],
    [
      'half a second ago',
      [
        [100, 'b'],
        [600, 'b'],
      ],
      '',
    ],
    [
      'another one comes, and all stay',
      [
        [100, 'b'],
        [500, 'bc'],
      ],
      'bc',
    ],
    [
      'a song follows one that has just ended',
      [
        [100, ''],
        [300, 'c'],
      ],
      'c',
    ],
    [
      'it comes later',
      [
        [100, ''],
        [600, 'c'],
      ],
      '',
    ],
    ['the last one ends, and the browser scrolls back', [[100, 'a|bcd']], 'abcd', 'ab|cde'],
    ['one ends out of sight, and the others stand still', [[100, 'b|cde']], '', 'ab|cde'],
    ['the operator has scrolled before one comes', [[100, 'a|bcde', 'a|bcd']], '', 'abcd'],
  ];
  for (const [what, later, unsettled, first = 'ab'] of cases) {
    const clock = createHandClock();
    const begin = clock.now();
    const places = createPlaces(clock);
    places.arrange([], placesOf(first));
    let last = first;
    for (const [ms, cards, scrolledTo = last] of later) {
      await clock.move(begin + ms - clock.now());
      places.arrange(placesOf(scrolledTo), placesOf(cards));
      last = cards;
    }
    const found = [...runs].filter(([, run]) => places.hasJustCome(run)).map(([name]) => name);
    assert.equal(found.join(''), unsettled, what);
  }
});
