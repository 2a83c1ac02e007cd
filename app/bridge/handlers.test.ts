/*
 * Checks that `joinHandlers` keeps the request names of separate areas in order and refuses a
 * repeated one.
 */
import assert from 'node:assert/strict';
import test from 'node:test';
import { joinHandlers } from './handlers';

test('a request that two areas answer is found when the application starts', () => {
  const title = { setWindowTitle: () => ({ ok: true }) } as const;
  const quit = { quitApp: () => ({ ok: true }) } as const;
  assert.deepEqual(Object.keys(joinHandlers(title, quit)), ['setWindowTitle', 'quitApp']);
  // The third area repeats `setWindowTitle` at index 2, while its first index is 0.
  assert.throws(() => joinHandlers(title, quit, title), /Two areas answer setWindowTitle/);
});
