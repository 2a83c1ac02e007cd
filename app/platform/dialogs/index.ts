import type { Dialogs } from './dialogs';

export type * from './dialogs';
export { type Answer, createScriptedDialogs } from './scripted';

/** The dialogs of this machine's desktop. */
export function createDesktopDialogs(): Dialogs {
  return {
    showOpenDialog: async () => null,
    showSaveDialog: async () => null,
    showMessageBox: async ({ cancelId }) => cancelId,
  };
}
