import type { ReplyOf } from '../../bridge/operations';
import { createQueue } from '../../morvane-core/queue';
import type { Dialogs } from '../../platform/dialogs';
import type { ProjectFolder } from '../shows/project-folder';
import type { PackageProcess } from './package-process';

type Imported = ReplyOf<'import-morvane-package'>;

export interface ImportNeeds {
  dialogs: Pick<Dialogs, 'showOpenDialog'>;
  folder: Pick<ProjectFolder, 'getConfiguredProjectFolder'>;
}

/**
 * Unpacks a package that the operator chooses into a new folder among their shows. One that isn't
 * sound leaves nothing there.
 */
export function createPackageImport(
  { dialogs, folder }: ImportNeeds,
  { unpack }: Pick<PackageProcess, 'unpack'>,
): () => Promise<Imported> {
  const queue = createQueue();
  return async () => {
    const projects = await folder.getConfiguredProjectFolder();
    const chosen = await dialogs.showOpenDialog({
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
