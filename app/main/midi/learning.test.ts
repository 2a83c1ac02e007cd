/*
 * Plays a timed series of MIDI messages to the learning and checks for each whether it was kept
 * from the rest of the application. Time moves by a hand clock, so the rest of 250 ms is exact.
 * The replies gather in `learnt` in the order they arrive.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../../test/support/clock';
import type { PageLoad } from '../../bridge/operations';
import type { MidiMessage } from '../../bridge/requests/midi';
import { createMidiLearning } from './learning';

const settings: PageLoad = { id: 1, kind: 'settings' };
const workspace: PageLoad = { id: 2, kind: 'workspace' };

test('a control that a page learns goes to nobody else, until it has rested', async () => {
  const clock = createHandClock();
  const learning = createMidiLearning(clock);
  const send = (deviceId: string, ...data: MidiMessage['data']) =>
    learning.takes({ deviceId, deviceName: deviceId, timestamp: 0, data });
  const learnt: string[] = [];
  const learn = (page: PageLoad, deviceId: string) =>
    learning.learn(page, deviceId).then((reply) => {
      const what = reply.ok && reply.message ? reply.message.data.join(' ') : 'nothing';
      learnt.push(`${page.kind}: ${what}`);
    });

  // The same page asks again on the next line, so this first wish ends with `nothing` and the
  // message from `keys` is left to others.
  const replaced = learn(settings, 'keys');
  const first = learn(settings, 'pads');
  const second = learn(workspace, 'pads');
  // Settings learns 64 and workspace 65, in the order they asked. 66 is taken 200 ms later with no
  // learner left, as the control hasn't rested. The 30 comes 1100 ms after that but is taken too,
  // being a fall and no press. After 310 ms of rest the 5 is a new press, and the control is free
  // again.
  const steps: [afterMs: number, deviceId: string, data: MidiMessage['data'], taken: boolean][] = [
    [0, 'keys', [0x90, 60, 100], false],
    [0, 'pads', [0x80, 60, 0], false],
    [0, 'pads', [0xb0, 7, 0], false],
    [0, 'pads', [0xb0, 7, 64], true],
    [200, 'pads', [0xb0, 7, 65], true],
    [200, 'pads', [0xb0, 7, 66], true],
    [200, 'pads', [0xb0, 8, 1], false],
    // The foot is lifted much later, and then pressed again.
    [900, 'pads', [0xb0, 7, 30], true],
    [10, 'pads', [0xb0, 7, 0], false],
    [300, 'pads', [0xb0, 7, 5], false],
    [10, 'pads', [0xb0, 7, 64], false],
  ];
  for (const [afterMs, deviceId, data, taken] of steps) {
    await clock.move(afterMs);
    assert.equal(send(deviceId, ...data), taken, data.join(' '));
  }
  await Promise.all([replaced, first, second]);
  // 176 is 0xb0 in decimal.
  assert.deepEqual(learnt, ['settings: nothing', 'settings: 176 7 64', 'workspace: 176 7 65']);

  const ended = learn(workspace, 'pads');
  learning.end(workspace);
  await ended;
  assert.equal(send('pads', 0x90, 60, 100), false);
});
