import assert from 'node:assert/strict';
import { setTimeout as wait } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';

/** Far more than a busy machine needs: only a fault makes a test wait this long. */
export const LIMIT_MS = 60_000;

type Unanswered = false | null | undefined;

/** Asks again and again until there is an answer, and answers it. */
export async function until<Answer>(
  what: string,
  ask: () => Answer | Unanswered | Promise<Answer | Unanswered>,
): Promise<Answer> {
  const latest = performance.now() + LIMIT_MS;
  while (performance.now() < latest) {
    const answer = await ask();
    if (answer) return answer;
    await wait(20);
  }
  throw new Error(`Waited ${LIMIT_MS / 1000} s in vain for ${what}`);
}

/** Reads again and again until this is read, or fails with what was read last. */
export async function untilEqual<Value>(
  read: () => Value | Promise<Value>,
  expected: Value,
): Promise<void> {
  const latest = performance.now() + LIMIT_MS;
  let found = await read();
  while (!isDeepStrictEqual(found, expected) && performance.now() < latest) {
    await wait(20);
    found = await read();
  }
  assert.deepEqual(found, expected);
}
