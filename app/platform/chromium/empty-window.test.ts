import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { DebuggingPipe } from './browser/debugging-pipe';
import { openEmptyWindows } from './empty-window';

test('a window opens, also after the browser has refused one that looks like it', async () => {
  let attach: (event: object) => void = () => {};
  const browser = {
    on(_event: string, listener: typeof attach) {
      attach = listener;
    },
    send: async () => {},
    page: () => ({ send: async () => {} }),
  } as unknown as DebuggingPipe;
  const openEmptyWindow = await openEmptyWindows(browser);
  const look = { title: 'Film', background: '#000000' };

  await assert.rejects(openEmptyWindow(look, () => Promise.reject(new Error('No memory'))));
  const { targetId } = await openEmptyWindow(look, async (url) =>
    attach({ sessionId: 'A', targetInfo: { targetId: 'film', type: 'page', url } }),
  );
  assert.equal(targetId, 'film');
});
