import { createQueue } from '../../../morvane-core/queue';
import { confirmTrace } from '../../confirm-trace';
import type { Question } from '../../question';
import type { Needs } from '../../services';
import type { Agreement } from '..';

/**
 * What is done with the open show as a whole happens one piece after the other: saving, replacing,
 * closing. Questions and file dialogs hold nothing up.
 */
export interface ShowWork {
  inTurn<Result>(piece: () => Promise<Result>): Promise<Result>;
  /** Runs a command's dialog, and answers null when the same one is still open. */
  once<Answer>(command: string, dialog: () => Promise<Answer | null>): Promise<Answer | null>;
  /** Asks while there are unsaved changes. Null when the operator keeps them. */
  askToLeave(question: Question): Promise<Agreement | null>;
  /** Runs, in its turn, what ends the open show. Asks again when the show was changed since. */
  leave(agreement: Agreement | null, piece: () => Promise<boolean>): Promise<boolean>;
}

export function createShowWork(
  services: Needs<'bridge' | 'show' | 'workspaceWindow' | 'editInProgress'>,
): ShowWork {
  const queue = createQueue();
  const open = new Set<string>();

  async function askToLeave(question: Question): Promise<Agreement | null> {
    // What is being saved is no change to ask about. Keys that are pressed meanwhile are meant for what
    // comes then.
    await queue(async () => {}).finally(services.bridge.holdKeys());
    services.editInProgress.store();
    const { file } = services.show;
    // Exit also asks about running cues.
    if (file.saved && question.action !== 'exit') return { question, changes: file.changes };
    const mayLeave = await services.workspaceWindow.confirm(question);
    const name = 'title' in question ? question.title : 'Exit';
    confirmTrace(`${name} confirmation result`, mayLeave);
    // A text went on being written below the question.
    services.editInProgress.store();
    return mayLeave ? { question, changes: services.show.file.changes } : null;
  }

  return {
    inTurn: queue,

    async once(command, dialog) {
      if (open.has(command)) return null;
      open.add(command);
      try {
        return await dialog();
      } finally {
        open.delete(command);
      }
    },

    askToLeave,

    async leave(agreement, piece) {
      let agreed = agreement;
      while (agreed) {
        const { changes, question } = agreed;
        const done = await queue(async () => {
          // A long import or a file dialog may lie between the question and this moment.
          services.editInProgress.store();
          const { file } = services.show;
          return file.saved || file.changes === changes ? { result: await piece() } : null;
        });
        if (done) return done.result;
        agreed = await askToLeave(question);
      }
      return false;
    },
  };
}

/** The question before a show with unsaved changes goes. */
export function leaving(title: string, message: string, confirmText = title): Question {
  const detail = 'Unsaved changes may be lost.';
  return { action: 'closeUnsavedProject', title, message, detail, confirmText };
}

export const OPEN = leaving(
  'Open Project',
  'Open another project and close the current unsaved project?',
);
