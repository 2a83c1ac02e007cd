import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../../test/support/clock';
import { createCloseHandshake } from './close-handshake';

const CANCEL = 0;
const CLOSE_PROJECT = 1;

/** A workspace whose page hears what it is asked; what happens is noted in order. */
function openWorkspace({ pageHears = true } = {}) {
  const clock = createHandClock();
  const happened: string[] = [];
  let answer: (button: number) => void = () => {};
  let requestId = 0;
  const handshake = createCloseHandshake({
    clock,
    dialogs: {
      showMessageBox({ signal, cancelId }) {
        happened.push('box');
        return new Promise((resolve) => {
          answer = resolve;
          signal?.addEventListener('abort', () => resolve(cancelId));
        });
      },
    },
    nextRequestId: () => ++requestId,
    askPage(id) {
      happened.push(`ask ${id}`);
      return pageHears;
    },
    focusWindow: () => happened.push('focus'),
    goHome: () => happened.push('home'),
  });
  return { clock, handshake, happened, answer: (button: number) => answer(button) };
}

test('a page that answers is never overruled', async () => {
  const { clock, handshake, happened } = openWorkspace();
  handshake.closeRequested();
  await clock.move(2900);
  handshake.acknowledge(1);
  await clock.move(60_000);
  handshake.closeRequested();
  handshake.settle(2); // not the open one
  handshake.closeRequested();
  handshake.settle(1);
  handshake.closeRequested();
  handshake.keepOpen(); // whatever is open
  handshake.closeRequested();
  assert.deepEqual(happened, ['ask 1', 'focus', 'focus', 'ask 2', 'ask 3']);
});

test('a page that never answers is asked for by a box', async () => {
  const { clock, handshake, happened, answer } = openWorkspace();
  handshake.closeRequested();
  await clock.move(3000);
  answer(CANCEL);
  await clock.move(0);
  handshake.closeRequested();
  await clock.move(3000);
  answer(CLOSE_PROJECT);
  await clock.move(0);
  assert.deepEqual(happened, ['ask 1', 'box', 'ask 2', 'box', 'home']);
});

test('the box goes with its window, and a late answer does nothing', async () => {
  const { clock, handshake, happened, answer } = openWorkspace();
  handshake.pageHangs();
  handshake.pageHangs();
  handshake.end();
  answer(CLOSE_PROJECT);
  await clock.move(60_000);
  assert.deepEqual(happened, ['box']);
});

test('for a page that is cut off from the main process the box opens at once', async () => {
  const { clock, handshake, happened } = openWorkspace({ pageHears: false });
  handshake.closeRequested();
  await clock.move(60_000);
  assert.deepEqual(happened, ['ask 1', 'box']);
});
