import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Display } from '../../platform';
import { besideDisplay, followDisplay, standOn, waitForDisplay } from './output-place';

test('an output goes with its display, and never to one that was there all the time', () => {
  const show = (...ids: string[]) => ids.map((id) => ({ id }) as Display);
  const [desk, hall, foyer] = show('desk', 'hall', 'foyer') as [Display, Display, Display];
  // It is meant for "Display 2", which is the hall.
  const before = standOn(hall, [desk, hall, foyer]);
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

test('a window comes to its display from where no other one is', () => {
  const at = (x: number, y: number) =>
    ({ id: `${x} ${y}`, bounds: { x, y, width: 100, height: 100 } }) as Display;
  const hall = at(0, 0);
  for (const [others, x, y] of [
    [[at(100, 0)], 0, -260],
    [[at(50, -100)], -60, 0],
    [[at(0, -100), at(-100, 0)], 60, 0],
    [[at(0, -100), at(-100, 0), at(100, 0)], 0, 60],
  ] as const) {
    const place = besideDisplay(standOn(hall, [hall, ...others]));
    assert.deepEqual(place, { x, y, width: 100, height: 300 });
  }
  // Of a display that isn't there yet, the window lies beside all others.
  const awaited = waitForDisplay([hall, at(100, 0)]);
  assert.equal(awaited && besideDisplay(awaited).x, 200);
  const surrounded = [at(0, -100), at(-100, 0), at(100, 0), at(0, 100)];
  assert.deepEqual(besideDisplay(standOn(hall, [hall, ...surrounded])), hall.bounds);
});
