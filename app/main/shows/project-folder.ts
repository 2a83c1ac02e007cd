import { isAbsolute, join } from 'node:path';
import type { Handlers } from '../../bridge/operations';
import { lookAt } from '../files/look-at';
import type { PageDialogs } from '../page-dialogs';

/** Where the operator's shows lie: file dialogs start there, and packages are unpacked into it. */
export interface ProjectFolder {
  /** The folder of the settings, else that of the operator's documents. */
  getConfiguredProjectFolder(): Promise<string>;
  /** Where a save dialog begins for this name or path. */
  resolveProjectDialogPath(suggestion: string): Promise<string>;
  handlers: Pick<Handlers, 'selectProjectFolder'>;
}

export function createProjectFolder(needs: {
  dialogs: Pick<PageDialogs, 'showOpenDialog'>;
  /** As the settings have it now; it may not exist. */
  configured(): Promise<string>;
  documentsFolder: Promise<string>;
}): ProjectFolder {
  async function getConfiguredProjectFolder(): Promise<string> {
    const folder = (await needs.configured()).trim();
    const [seen] = folder ? await lookAt([folder]) : [];
    const isThere = typeof seen === 'object' && seen.isFolder;
    return isThere ? folder : needs.documentsFolder;
  }

  return {
    getConfiguredProjectFolder,

    async resolveProjectDialogPath(suggestion) {
      const name = suggestion.trim();
      return isAbsolute(name) ? name : join(await getConfiguredProjectFolder(), name);
    },

    handlers: {
      async selectProjectFolder(from) {
        const chosen = await needs.dialogs.showOpenDialog(from, {
          title: 'Select Default Project Folder',
          choose: 'folder',
        });
        return chosen?.[0] ? { ok: true, folder: chosen[0] } : { ok: false, canceled: true };
      },
    },
  };
}
