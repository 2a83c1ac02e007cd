import { setTimeout as wait } from 'node:timers/promises';

/** A page that takes longer hangs. */
const LONGEST_ANSWER_MS = 300;

/**
 * Waits until a page has heard this, while a film comes or goes. One that hangs or has gone takes no keys
 * either, and holds up no film.
 */
export async function told(telling: Promise<unknown>): Promise<void> {
  await Promise.race([telling, wait(LONGEST_ANSWER_MS)]).catch(() => {});
}
