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
