/*
 * Moves a clock by hand and records when `createConnections` connects and disconnects a port that
 * comes and goes.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../../../../test/support/clock';
import { createConnections } from './connections';

test('a port is connected anew when its device was away for a moment', async () => {
  const clock = createHandClock();
  const pad = { id: 'Pad', system: { name: 'Pad 20:0', number: 0 } };
  let ports = [pad];
  const steps: string[] = [];
  const inputs = createConnections({
    what: 'input',
    clock,
    list: () => ports,
    connect: () => steps.push('connect'),
    disconnect: () => steps.push('disconnect'),
  });
  inputs.open('Pad');
  await clock.move(1100);
  ports = [];
  // Looks come every 250 ms: the one at 1250 finds the port gone, the one at 1500 finds it back.
  await clock.move(300);
  ports = [pad];
  await clock.move(1000);
  assert.deepEqual(steps, ['connect', 'disconnect', 'connect']);
  inputs.closeAll();
  // Closing the last port must also end the repeated look.
  assert.equal(clock.waiting, 0);
});
