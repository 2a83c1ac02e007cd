import assert from 'node:assert/strict';
import test from 'node:test';
import { joinHandlers } from './handlers';

test('a channel that two areas answer is found when the application starts', () => {
  const title = { 'set-window-title': () => ({ ok: true }) } as const;
  const quit = { 'quit-app': () => ({ ok: true }) } as const;
  assert.deepEqual(Object.keys(joinHandlers(title, quit)), ['set-window-title', 'quit-app']);
  assert.throws(() => joinHandlers(title, quit, title), /Two areas answer set-window-title/);
});
