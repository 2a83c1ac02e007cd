import { setTimeout as wait } from 'node:timers/promises';

/** Far more than a busy machine needs: only a fault makes a test wait this long. */
const LIMIT_MS = 30_000;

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
