/*
 * Answers the start window's page: what it shows comes from the startup state, and its actions
 * open a project, open the settings window or quit. Opening a chosen, a recent or the last project
 * leads through one helper, which also has failures told. A new project goes to the opener
 * directly.
 */
import type { DialogPage, Handlers } from '../bridge/operations';
import type { Dialogs } from '../platform/dialogs';
import type { ShowFiles } from './shows/show-files';
import type { StartupState } from './shows/startup-state';
import { type ProjectOpener, tellWhyNotOpened } from './windows/open-project';
import type { Windows } from './windows/windows';

/** What the start window's page asks for. */
export function createStartWindowRequests({
  windows,
  startupState,
  chooseProject,
  opener,
  dialogs,
  quit,
}: {
  windows: Pick<Windows, 'createSettingsWindow' | 'onPageGone'>;
  startupState: Pick<StartupState, 'load'>;
  chooseProject: ShowFiles['chooseProject'];
  opener: ProjectOpener;
  dialogs: Pick<Dialogs, 'showMessageBox'>;
  quit(): void;
}): Pick<Handlers, 'startWindowAction' | 'getStartWindowData'> {
  async function openShow(path: string | Promise<string>, source: string) {
    const opened = await opener.openMorvaneProjectFromShell(path, source);
    if (opened.ok) return opened;
    tellWhyNotOpened({ dialogs, windows }, opened);
    // A late failure reaches the page as a mere cancellation, without its reason; other failures
    // are returned as they are.
    return opened.isLate ? ({ ok: false, canceled: true } as const) : opened;
  }

  async function choose(from: DialogPage) {
    const path = await chooseProject(from);
    // A dialog that gives no path counts as canceled, and the opener is never called.
    return path ? openShow(path, 'start-window') : ({ ok: false, canceled: true } as const);
  }

  return {
    getStartWindowData: async () => ({ ok: true, ...(await startupState.load()) }),

    async startWindowAction(from, action, { path = '' }) {
      switch (action) {
        case 'new':
          await opener.openNewProject('start-window');
          return { ok: true };
        case 'open':
          return choose(from);
        case 'open-recent':
          return openShow(path, 'start-window-recent');
        case 'resume': {
          // The path is handed on as a promise, so the opener is called before the startup state
          // has been read.
          const last = startupState.load().then(({ lastSession }) => lastSession?.path ?? '');
          return openShow(last, 'start-window-resume');
        }
        case 'settings':
          await windows.createSettingsWindow();
          return { ok: true };
        case 'exit':
          quit();
          return { ok: true };
        default:
          return { ok: false, error: 'Unknown start window command.' };
      }
    },
  };
}
