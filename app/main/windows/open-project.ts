import type { Dialogs } from '../../platform/dialogs';
import type { ReadProject } from '../shows/show-files';
import type { Windows } from './windows';

/** Opens the show at the path in the workspace. One that can't be read changes nothing. */
export type ProjectOpener = (
  path: string,
  source: string,
) => Promise<{ ok: true; path: string } | { ok: false; error: string }>;

export function createProjectOpener(needs: {
  windows: Pick<Windows, 'createMainWorkspace'>;
  readProjectFile(path: string): Promise<ReadProject>;
}): ProjectOpener {
  return async function openMorvaneProjectFromShell(path, source) {
    const show = await needs.readProjectFile(path);
    if (!show.ok) return show;
    await needs.windows.createMainWorkspace({
      type: 'open-project',
      source,
      path: show.path,
      data: show.data,
    });
    return { ok: true, path: show.path };
  };
}

/** Tells the operator beside the start window, which has no place for it, why no show has opened. */
export function tellWhyNotOpened(dialogs: Pick<Dialogs, 'showMessageBox'>, error: string): void {
  console.warn(error);
  const box = {
    kind: 'error',
    title: 'Open Project',
    message: 'The show was not opened.',
    detail: error,
    buttons: ['OK'],
    defaultId: 0,
    cancelId: 0,
  } as const;
  dialogs.showMessageBox(box).catch(() => {});
}
