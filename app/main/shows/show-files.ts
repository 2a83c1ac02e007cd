import { readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { Handlers } from '../../bridge/operations';
import { errorText } from '../../morvane-core/error-text';
import { createQueue } from '../../morvane-core/queue';
import type { Dialogs } from '../../platform/dialogs';
import { completedPath } from '../files/completed-path';
import { insistOnAnswer } from '../files/look-at';
import { replaceFile } from '../files/replace-file';
import type { ProjectFolder } from './project-folder';
import type { StartupState } from './startup-state';

export type ReadProject =
  { ok: true; path: string; data: string } | { ok: false; error: string; path?: string };

/** Show files, which the operator chooses and pages read and write through this. */
export interface ShowFiles {
  /** Asks the operator for a show; null when they choose none. */
  chooseProject(): Promise<string | null>;
  /** Reads a show, which then is the one that was open last. */
  readProjectFile(path: string): Promise<ReadProject>;
  handlers: Pick<Handlers, 'open-show' | 'show-save-dialog' | 'save-show' | 'show-open-target'>;
}

export function createShowFiles({
  dialogs,
  folder,
  startupState,
}: {
  dialogs: Dialogs;
  folder: Omit<ProjectFolder, 'handlers'>;
  startupState: Pick<StartupState, 'rememberProject'>;
}): ShowFiles {
  /** One save after the other, so that the newest text is the one that stays. */
  const savesInTurn = createQueue();

  async function chooseProject(): Promise<string | null> {
    const chosen = await dialogs.showOpenDialog({
      title: 'Open Tavolen Project',
      defaultPath: await folder.getConfiguredProjectFolder(),
      choose: 'file',
      filters: [{ name: 'Tavolen Show', extensions: ['tavl', 'mvane'] }],
    });
    return chosen?.[0] ?? null;
  }

  async function readProjectFile(path: string): Promise<ReadProject> {
    if (!path) return { ok: false, error: 'No project path selected.' };
    try {
      // With an older text than what is being saved, the next save would undo that.
      await savesInTurn(async () => {});
      const data = await readFile(path, 'utf8');
      await startupState.rememberProject(path);
      return { ok: true, path, data };
    } catch (error) {
      return { ok: false, error: errorText(error), path };
    }
  }

  return {
    chooseProject,
    readProjectFile,
    handlers: {
      async 'open-show'() {
        const path = await chooseProject();
        if (!path) return null;
        const read = await readProjectFile(path);
        return read.ok ? { path, data: read.data } : { error: read.error };
      },

      async 'show-save-dialog'(_from, suggestion) {
        const chosen = await dialogs.showSaveDialog({
          title: 'Save Tavolen Project',
          defaultPath: await folder.resolveProjectDialogPath(suggestion?.trim() || 'MyShow.tavl'),
          filters: [{ name: 'Tavolen Show', extensions: ['tavl'] }],
        });
        return chosen && completedPath(dialogs, chosen, withShowExtension(chosen));
      },

      'save-show': (_from, { filePath, data }) =>
        savesInTurn(async () => {
          // While it waits for its answer, the page can't save elsewhere, and its window not close.
          await insistOnAnswer(dirname(filePath));
          await replaceFile(filePath, data);
          await startupState.rememberProject(filePath);
          return { ok: true };
        }),

      async 'show-open-target'() {
        const chosen = await dialogs.showOpenDialog({ title: 'Select Cue Target', choose: 'file' });
        return chosen?.[0] ?? null;
      },
    },
  };
}

function withShowExtension(path: string): string {
  return /\.tavl$/i.test(path) ? path : `${path.replace(/(\.mvane|\.)$/i, '')}.tavl`;
}
