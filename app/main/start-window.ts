import type { Handlers } from '../bridge/operations';
import type { ShowFiles } from './shows/show-files';
import type { StartupState } from './shows/startup-state';
import type { ProjectOpener } from './windows/open-project';
import type { Windows } from './windows/windows';

/** What the start window's page asks for. */
export function createStartWindowRequests({
  windows,
  startupState,
  chooseProject,
  openProject,
  quit,
}: {
  windows: Pick<Windows, 'createMainWorkspace' | 'createSettingsWindow'>;
  startupState: Pick<StartupState, 'load'>;
  chooseProject: ShowFiles['chooseProject'];
  openProject: ProjectOpener;
  quit(): void;
}): Pick<Handlers, 'start-window-action' | 'start-window-data'> {
  let isChoosing = false;

  async function open() {
    if (isChoosing) return { ok: false, canceled: true } as const;
    isChoosing = true;
    const path = await chooseProject().finally(() => {
      isChoosing = false;
    });
    return path ? openProject(path, 'start-window') : ({ ok: false, canceled: true } as const);
  }

  return {
    'start-window-data': async () => ({ ok: true, ...(await startupState.load()) }),

    async 'start-window-action'(_from, action, { path = '' }) {
      switch (action) {
        case 'new':
          await windows.createMainWorkspace({ type: 'new', source: 'start-window' });
          return { ok: true };
        case 'open':
          return open();
        case 'open-recent':
          return openProject(path, 'start-window-recent');
        case 'resume': {
          const { lastSession } = await startupState.load();
          return openProject(lastSession?.path ?? '', 'start-window-resume');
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
