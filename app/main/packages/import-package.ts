import type { DialogPage, ReplyOf } from '../../bridge/operations';
import type { Clock } from '../../morvane-core/clock';
import { createQueue } from '../../morvane-core/queue';
import type { PageDialogs } from '../page-dialogs';
import type { ProjectFolder } from '../shows/project-folder';
import type { PackageProcess } from './package-process';

type Imported = ReplyOf<'importMorvanePackage'>;

export interface ImportNeeds {
  clock: Pick<Clock, 'now'>;
  dialogs: Pick<PageDialogs, 'showOpenDialog'>;
  folder: Pick<ProjectFolder, 'getConfiguredProjectFolder'>;
}

/**
 * Unpacks a package that the operator chooses into a new folder among their shows. One that isn't
 * sound leaves nothing there.
 */
export function createPackageImport(
  { clock, dialogs, folder }: ImportNeeds,
  { unpack }: Pick<PackageProcess, 'unpack'>,
): (from: DialogPage) => Promise<Imported> {
  const queue = createQueue();
  return async (from) => {
    const projects = await folder.getConfiguredProjectFolder();
    const chosen = await dialogs.showOpenDialog(from, {
      title: 'Import Tavolen Package',
      defaultPath: projects,
      choose: 'file',
      filters: [{ name: 'Tavolen Package', extensions: ['tavlp', 'mvpack'] }],
    });
    const packagePath = chosen?.[0];
    if (!packagePath) return { ok: true, canceled: true };
    const chosenAt = clock.now();
    const unpacked = await queue(() => unpack({ packagePath, projects }));
    // Only the page knows what else was done there since.
    return { ok: true, ...unpacked, waitedMs: clock.now() - chosenAt };
  };
}
