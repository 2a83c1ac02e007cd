import { joinHandlers } from '../../bridge/handlers';
import type { Clock } from '../../morvane-core/clock';
import type { PageDialogs } from '../page-dialogs';
import type { SettingsManager } from '../settings/settings-manager';
import { createProjectFolder } from './project-folder';
import { createRecoveryStore } from './recovery-store';
import { createShowFiles } from './show-files';
import { createStartupState } from './startup-state';

/** Shows as files: where they lie, which were open lately, and what a crash has left of them. */
export function createShows(needs: {
  userData: string;
  settings: Pick<SettingsManager, 'load'>;
  dialogs: PageDialogs;
  date: Clock['date'];
  documentsFolder: Promise<string>;
  /** The path of the show that is open. */
  openShow(): string | null;
}) {
  const { userData, dialogs, date, documentsFolder, openShow } = needs;
  const settings = async () => (await needs.settings.load()).settings;
  const startupState = createStartupState(userData, date);
  const folder = createProjectFolder({
    dialogs,
    configured: async () => (await settings()).project.defaultProjectFolder,
    documentsFolder,
  });
  const recovery = createRecoveryStore({
    userData,
    date,
    isOn: async () => (await settings()).recovery.autoRecovery,
  });
  const files = createShowFiles({ dialogs, folder, startupState, openShow });

  return {
    startupState,
    folder,
    files,
    handlers: joinHandlers(startupState.handlers, folder.handlers, recovery, files.handlers),
  };
}
