import path from 'node:path';
import type { Call, DialogProgram, Start } from '../dialog-program';
import type { MessageBoxOptions, OpenDialogOptions, SaveDialogOptions } from '../dialogs';

/** What the program in `main.ts` is asked, as JSON. */
export type Question =
  | { show: 'open'; options: OpenDialogOptions; start: Start }
  | { show: 'save'; options: SaveDialogOptions; start: Start }
  | { show: 'box'; options: MessageBoxOptions };

/** What it prints. */
export type Reply = { answer: string[] | string | number | null } | { error: string };

/**
 * Windows' own dialogs. A call of Windows lasts as long as its dialog, so each has a process of its
 * own. `appFolder` is that of the built application.
 */
export function windowsDialogs(appFolder: string): DialogProgram {
  const ask = <Answer>(question: Question): Call<Answer> => ({
    program: process.execPath,
    args: [path.join(appFolder, 'platform/dialogs/windows/main.js')],
    input: JSON.stringify(question),
    answer(output) {
      const reply = JSON.parse(output);
      if ('error' in reply) throw new Error(`Windows could not show the dialog: ${reply.error}`);
      return reply.answer;
    },
  });
  return {
    open: (options, start) => ask({ show: 'open', options, start }),
    save: (options, start) => ask({ show: 'save', options, start }),
    box: (options) => ask({ show: 'box', options }),
  };
}
