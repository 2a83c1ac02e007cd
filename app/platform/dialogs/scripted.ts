import { setTimeout } from 'node:timers/promises';
import type { Dialogs } from './dialogs';

/** Path or paths, the index of a button, or null to dismiss. */
type Choice = string | readonly string[] | number | null;

/** `afterMs` leaves the dialog open that long. */
export type Answer = Choice | { answer: Choice; afterMs: number };

/** Dialogs that nobody sees: answered in order, and dismissed once the answers are used up. */
export function createScriptedDialogs(answers: readonly Answer[]): Dialogs {
  const left = [...answers];

  async function answer({ signal, ...options }: { signal?: AbortSignal }): Promise<Choice> {
    console.log(`[dialog] ${JSON.stringify(options)}`);
    const next = left.shift() ?? null;
    if (next === null || typeof next !== 'object' || !('afterMs' in next)) return next;
    return setTimeout(next.afterMs, next.answer, { signal }).catch(() => null);
  }

  async function paths(options: { signal?: AbortSignal }): Promise<readonly string[] | null> {
    const chosen = await answer(options);
    if (typeof chosen === 'string') return [chosen];
    return typeof chosen === 'number' ? null : chosen;
  }

  return {
    async showOpenDialog(options) {
      const chosen = await paths(options);
      return chosen && [...chosen];
    },
    async showSaveDialog(options) {
      return (await paths(options))?.[0] ?? null;
    },
    async showMessageBox(options) {
      const chosen = await answer(options);
      return typeof chosen === 'number' ? chosen : options.cancelId;
    },
  };
}
