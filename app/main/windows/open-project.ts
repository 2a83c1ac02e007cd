import type { Clock } from '../../morvane-core/clock';
import type { Dialogs } from '../../platform/dialogs';
import type { ReadProject } from '../shows/show-files';
import type { Windows } from './windows';

/** `isLate`: the operator asked for something else meanwhile, and nobody waits for this any more. */
export type Opened = { ok: true; path: string } | { ok: false; error: string; isLate?: true };

/** Opens in the workspace what the operator asks for outside of it. */
export interface ProjectOpener {
  /**
   * One that can't be read, or comes when another was asked for, changes nothing. To find out the path
   * may take a while after the click, too.
   */
  openMorvaneProjectFromShell(path: string | Promise<string>, source: string): Promise<Opened>;
  openNewProject(source: string): Promise<void>;
}

export function createProjectOpener({
  clock,
  windows,
  readProjectFile,
}: {
  clock: Pick<Clock, 'now'>;
  windows: Pick<Windows, 'createMainWorkspace'>;
  readProjectFile(path: string): Promise<ReadProject>;
}): ProjectOpener {
  /** Counts what was asked for. */
  let latest = 0;

  return {
    async openMorvaneProjectFromShell(chosen, source) {
      latest += 1;
      const own = latest;
      const chosenAt = clock.now();
      const path = await chosen;
      const show = await readProjectFile(path);
      if (own !== latest) {
        const error = `${path} came late and was not opened: another show was asked for meanwhile.`;
        console.warn(error);
        return { ok: false, error, isLate: true };
      }
      if (!show.ok) return show;
      // Only the page knows what else was done there since.
      const waitedMs = clock.now() - chosenAt;
      const { data } = show;
      const command = { type: 'open-project', source, path: show.path, data, waitedMs } as const;
      await windows.createMainWorkspace(command);
      return { ok: true, path: show.path };
    },

    async openNewProject(source) {
      latest += 1;
      await windows.createMainWorkspace({ type: 'new', source });
    },
  };
}

/**
 * Tells the operator beside the start window, which has no place for it, why no show has opened. The
 * box goes with that window: the next show would take no keys as long as it is open.
 */
export function tellWhyNotOpened(
  {
    dialogs,
    windows,
  }: { dialogs: Pick<Dialogs, 'showMessageBox'>; windows: Pick<Windows, 'onPageGone'> },
  { error, isLate }: Extract<Opened, { ok: false }>,
): void {
  if (isLate) return;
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
  const end = new AbortController();
  const stopWaiting = windows.onPageGone(({ kind }) => kind === 'start' && end.abort());
  dialogs
    .showMessageBox({ ...box, signal: end.signal })
    .catch(() => {})
    .finally(stopWaiting);
}
