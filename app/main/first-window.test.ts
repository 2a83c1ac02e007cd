/*
 * Checks, on a clock moved by hand, that a show on a silent drive holds up the start window for a
 * limited time only, and that the reason it failed is still told when it comes later.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../test/support/clock';
import { createScriptedDialogs } from '../platform/dialogs';
import { openFirstWindow } from './first-window';
import type { Opened } from './windows/open-project';

test('the start window comes while the drive of the first show is silent', async () => {
  const clock = createHandClock();
  const done: string[] = [];
  let answer = (_: Opened) => {};
  const { showMessageBox } = createScriptedDialogs([]);
  const open = openFirstWindow('/silent/a.tavl', {
    clock,
    windows: {
      createStartWindow: async () => void done.push('start window'),
      onPageGone: () => () => {},
    },
    opener: {
      openMorvaneProjectFromShell: () =>
        new Promise((resolve) => {
          answer = resolve;
        }),
    },
    dialogs: {
      showMessageBox(box) {
        done.push(box.detail ?? '');
        return showMessageBox(box);
      },
    },
  });
  await clock.move(2000);
  // 2000 ms is short of the 3000 ms wait; the next move brings the total to 4000 ms and passes it.
  assert.deepEqual(done, []);
  await clock.move(2000);
  await open;
  assert.deepEqual(done, ['start window']);
  answer({ ok: false, error: 'The drive does not answer.' });
  await clock.move(0);
  assert.deepEqual(done, ['start window', 'The drive does not answer.']);
});
