import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Display } from '../platform';
import { followDisplay } from './output-place';

test('an output goes with its display, and never to one that was there all the time', () => {
  const show = (...ids: string[]) => ids.map((id) => ({ id }) as Display);
  const [desk, hall, foyer] = show('desk', 'hall', 'foyer') as [Display, Display, Display];
  // The output fills "Display 2", the hall.
  const before = { display: hall, isThere: true, beside: [desk, hall, foyer] };
  for (const [connected, goesTo] of [
    [[desk, foyer, hall], 'hall'],
    [[desk, foyer], null],
    [[desk, ...show('hall by another id')], 'hall by another id'],
    [[desk], null],
  ] as const) {
    const { display, isThere } = followDisplay(before, connected, connected[1]);
    assert.equal(isThere ? display.id : null, goesTo);
  }
});
