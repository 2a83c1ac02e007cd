import type { DialogPage, ReplyOf } from '../../bridge/operations';
import { createQueue } from '../../morvane-core/queue';
import type { PageDialogs } from '../page-dialogs';
import type { ProjectFolder } from '../shows/project-folder';
import type { PackageProcess } from './package-process';

type Imported = ReplyOf<'importMorvanePackage'>;

export interface ImportNeeds {
  dialogs: Pick<PageDialogs, 'showOpenDialog'>;
  folder: Pick<ProjectFolder, 'getConfiguredProjectFolder'>;
}

/**
 * Unpacks a package that the operator chooses into a new folder among their shows. One that isn't
 * sound leaves nothing there.
 */
export function createPackageImport(
  { dialogs, folder }: ImportNeeds,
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
    return { ok: true, ...(await queue(() => unpack({ packagePath, projects }))) };
  };
}
