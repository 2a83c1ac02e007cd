import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../../../test/support/clock';
import type { Run } from '../run/run';
import { createPlaces } from './places';

test('a card that stands where another one did takes no press for half a second', async () => {
  const runs = new Map([...'abc'].map((name) => [name, { id: name } as unknown as Run]));
  const runsOf = (names: string) =>
    [...runs].flatMap(([name, run]) => (names.includes(name) ? run : []));
  /** The cards at 0 s, and later ones. Which take no press then? */
  const cases: [what: string, later: [ms: number, cards: string][], unsettled: string][] = [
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
  ];
  for (const [what, later, unsettled] of cases) {
    const clock = createHandClock();
    const begin = clock.now();
    const places = createPlaces(clock);
    places.arrange(runsOf('ab'));
    for (const [ms, cards] of later) {
      await clock.move(begin + ms - clock.now());
      places.arrange(runsOf(cards));
    }
    const found = [...runs].filter(([, run]) => places.hasJustCome(run)).map(([name]) => name);
    assert.equal(found.join(''), unsettled, what);
  }
});
