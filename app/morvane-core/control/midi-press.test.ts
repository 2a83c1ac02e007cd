/*
 * Plays timed MIDI messages to `createPressReader` and checks which of them count as presses. A
 * hand-moved clock stands in for real time, so waits of 120 ms and more are exact. The first test
 * sends one controller's values and compares the moments of its presses; the second mixes notes,
 * controllers, channels and devices in one reader and checks each answer.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../../test/support/clock';
import type { MidiMessage } from '../../bridge/requests/midi';
import { createPressReader } from './midi-press';

type Sent = [afterMs: number, value: number];

const DOWN = [5, 30, 64, 90, 127];
const UP = [90, 64, 30, 5, 0];

/** Sends the values of a pedal, each so long after the last one. */
const way = (values: readonly number[], ms: number): Sent[] => values.map((value) => [ms, value]);

test('a control that sends its whole way is pressed once, and one with a single value each time', async () => {
  // `presses` are milliseconds since the start of the row, so they are sums of the waits. The
  // pedal that rests at 2 gets there at 40 and flickers until 640; 4 at 650 is still within the
  // flicker of 2, and 5 at 660 is the press. The wheel at 50 ms acts at 50 and 200, as 100 and 150
  // come less than 120 ms after the first press.
  const cases: [what: string, sent: Sent[], presses: number[]][] = [
    ['a fast pedal, twice', [...way(DOWN, 5), ...way(UP, 5), [200, 5], ...way(UP, 5)], [5, 250]],
    ['a slow one', [...way(DOWN, 200), ...way(UP, 200)], [200]],
    ['one that stays down', [...way(DOWN, 50), [900, 127], ...way(UP, 50)], [50]],
    [
      'one that rests at 2 and flickers',
      [...way([5, 127, 64, 2], 10), ...way([3, 2, 3], 200), ...way([4, 5, 90], 10)],
      [10, 660],
    ],
    [
      'one that rests at 0 and flickers',
      [...way([5, 127, 64, 0], 10), ...way([1, 0, 2, 0], 200), ...way([1, 5, 90], 10)],
      [10, 860],
    ],
    [
      'one that rests at 6 and flickers all the time',
      [...way([9, 127, 64], 10), ...way([6, 7, 6, 7, 6, 7], 50), ...way([12, 90], 10)],
      [10, 340],
    ],
    ['a button that has 1 and 0', way([1, 0, 1, 0], 130), [130, 390]],
    ['one that is let up by a third', [...way(DOWN, 10), [200, 80], [200, 127]], [10]],
    ['one that was held before anybody listened', way([100, 60, 0, 5], 200), [200, 800]],
    ['a button that has only 127', way([127, 127, 127], 130), [130, 260, 390]],
    ['one that has 0, too', way([127, 0, 127, 0], 130), [130, 390]],
    ['a wheel', way([1, 1, 1, 1, 1], 50), [50, 200]],
    ['a wheel that was turned back once', way([65, 65, 63, 65, 65, 65], 130), [130, 260, 780]],
    ['one that bounces', way([127, 0, 127, 0, 127], 50), [50, 250]],
  ];
  for (const [what, sent, expected] of cases) {
    const clock = createHandClock();
    const begun = clock.now();
    // A new reader for each row, since it remembers the state of its controls and all rows use the
    // same one.
    const readPress = createPressReader(clock);
    const presses: number[] = [];
    for (const [afterMs, value] of sent) {
      await clock.move(afterMs);
      // 0xb0 is a controller on channel 1, so a value of 0 is heard too, unlike a note with
      // velocity 0.
      const data: MidiMessage['data'] = [0xb0, 64, value];
      const press = readPress({ deviceId: 'a', deviceName: 'A', timestamp: 0, data });
      if (press) presses.push(clock.now() - begun);
    }
    assert.deepEqual(presses, expected, what);
  }
});

test('each note is a press, and no control has part in what another one sends', async () => {
  const clock = createHandClock();
  const readPress = createPressReader(clock);
  // The second note comes 100 ms after the first and is refused. That doesn't start the wait anew,
  // so the third counts at 120 ms. The last row only lowers a controller from 100 to 50, which is
  // no press however long the wait.
  const steps: [afterMs: number, deviceId: string, data: MidiMessage['data'], isPress: boolean][] =
    [
      [0, 'a', [0x90, 64, 100], true],
      [100, 'a', [0x90, 64, 100], false],
      [20, 'a', [0x90, 64, 40], true],
      [200, 'a', [0x90, 64, 0], false],
      [0, 'a', [0x80, 64, 64], false],
      [0, 'a', [0xb0, 64, 100], true],
      [0, 'a', [0xb0, 65, 50], true],
      [0, 'a', [0xb1, 64, 50], true],
      [0, 'b', [0xb0, 64, 50], true],
      [200, 'a', [0xb0, 64, 50], false],
    ];
  for (const [afterMs, deviceId, data, isPress] of steps) {
    await clock.move(afterMs);
    const press = readPress({ deviceId, deviceName: deviceId, timestamp: 0, data });
    assert.equal(press !== undefined, isPress, `${deviceId} ${data}`);
  }
});
