import type { Dialogs } from './dialogs';

/** Calls `begin` when a dialog opens, and what that returns when the dialog has closed. */
export function whileOpen(dialogs: Dialogs, begin: () => () => void): Dialogs {
  const during =
    <Options, Answer>(show: (options: Options) => Promise<Answer>) =>
    async (options: Options) => {
      const end = begin();
      try {
        return await show(options);
      } finally {
        end();
      }
    };
  return {
    showOpenDialog: during(dialogs.showOpenDialog),
    showSaveDialog: during(dialogs.showSaveDialog),
    showMessageBox: during(dialogs.showMessageBox),
  };
}
