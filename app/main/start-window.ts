import type { Handlers } from '../bridge/operations';
import type { Windows } from './windows/windows';

/** What the start window's page asks for. */
export function createStartWindowRequests({
  windows,
  quit,
}: {
  windows: Pick<Windows, 'createMainWorkspace' | 'createSettingsWindow'>;
  quit(): void;
}): Pick<Handlers, 'start-window-action' | 'start-window-data'> {
  return {
    'start-window-data': () => ({ ok: true, recentProjects: [], lastSession: null }),

    async 'start-window-action'(_from, action) {
      switch (action) {
        case 'new':
          await windows.createMainWorkspace({ type: 'new', source: 'start-window' });
          return { ok: true };
        case 'settings':
          await windows.createSettingsWindow();
          return { ok: true };
        case 'exit':
          quit();
          return { ok: true };
        case 'open':
        case 'open-recent':
        case 'resume':
          return { ok: false, error: 'Not available yet.' };
        default:
          return { ok: false, error: 'Unknown start window command.' };
      }
    },
  };
}
