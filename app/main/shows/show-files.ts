import { access, readFile } from 'node:fs/promises';
import type { Handlers } from '../../bridge/operations';
import { errorText } from '../../morvane-core/error-text';
import type { Dialogs } from '../../platform/dialogs';
import { replaceFile } from '../files/replace-file';

export type ReadProject =
  { ok: true; path: string; data: string } | { ok: false; error: string; path?: string };

type ShowFileChannel = 'open-show' | 'show-save-dialog' | 'save-show' | 'show-open-target';

const REPLACE = 1;

export async function readProjectFile(path: string): Promise<ReadProject> {
  if (!path) return { ok: false, error: 'No project path selected.' };
  try {
    return { ok: true, path, data: await readFile(path, 'utf8') };
  } catch (error) {
    return { ok: false, error: errorText(error), path };
  }
}

/** Lets the operator choose show files and cue media, and reads and writes the shows. */
export function createShowFiles(needs: {
  dialogs: Dialogs;
  /** Where a file dialog starts for this name; without one, in the project folder. */
  resolveDialogPath(name?: string): Promise<string>;
}): Pick<Handlers, ShowFileChannel> {
  const { dialogs, resolveDialogPath } = needs;

  return {
    async 'open-show'() {
      const chosen = await dialogs.showOpenDialog({
        title: 'Open Tavolen Project',
        defaultPath: await resolveDialogPath(),
        choose: 'file',
        filters: [{ name: 'Tavolen Show', extensions: ['tavl', 'mvane'] }],
      });
      if (!chosen?.[0]) return null;
      const read = await readProjectFile(chosen[0]);
      return read.ok ? { path: read.path, data: read.data } : { error: read.error };
    },

    async 'show-save-dialog'(_from, suggestion) {
      const chosen = await dialogs.showSaveDialog({
        title: 'Save Tavolen Project',
        defaultPath: await resolveDialogPath(suggestion?.trim() || 'MyShow.tavl'),
        filters: [{ name: 'Tavolen Show', extensions: ['tavl'] }],
      });
      if (!chosen) return null;
      const path = withShowExtension(chosen);
      return path === chosen || (await mayReplace(dialogs, path)) ? path : null;
    },

    async 'save-show'(_from, { filePath, data }) {
      try {
        await replaceFile(filePath, data);
        return { ok: true };
      } catch (error) {
        return { ok: false, error: errorText(error) };
      }
    },

    async 'show-open-target'() {
      const chosen = await dialogs.showOpenDialog({ title: 'Select Cue Target', choose: 'file' });
      return chosen?.[0] ?? null;
    },
  };
}

export function withShowExtension(path: string): string {
  return /\.tavl$/i.test(path) ? path : `${path.replace(/(\.mvane|\.)$/i, '')}.tavl`;
}

/** The dialog has asked about the name as it was typed, not about this one. */
async function mayReplace(dialogs: Dialogs, path: string): Promise<boolean> {
  const exists = await access(path).then(
    () => true,
    () => false,
  );
  if (!exists) return true;
  const answer = await dialogs.showMessageBox({
    kind: 'warning',
    title: 'Replace File',
    message: 'A file of this name already exists. Replace it?',
    detail: path,
    buttons: ['Cancel', 'Replace'],
    defaultId: 0,
    cancelId: 0,
  });
  return answer === REPLACE;
}
