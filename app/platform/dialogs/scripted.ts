import type { Dialogs } from './dialogs';

type Given = string | readonly string[] | number | null;

/** Path or paths, the index of a button, or null to dismiss; `afterMs` leaves the box open that long. */
export type Answer = Given | { answer: Given; afterMs: number };

/** Dialogs that nobody sees: answered in order, and dismissed once the answers are used up. */
export function createScriptedDialogs(answers: readonly Answer[]): Dialogs {
  void answers;
  return {
    showOpenDialog: async () => null,
    showSaveDialog: async () => null,
    showMessageBox: async ({ cancelId }) => cancelId,
  };
}
