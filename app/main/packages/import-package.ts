import path from 'node:path';
import { Worker } from 'node:worker_threads';
import type { ReplyOf } from '../../bridge/operations';
import { createQueue } from '../../morvane-core/queue';
import type { Dialogs } from '../../platform/dialogs';
import { withTemporary } from '../files/replace-file';
import type { ProjectFolder } from '../shows/project-folder';
import type { ToUnpack, UnpackedPackage } from './unpack-package';
import type { Unpacked } from './unpack-worker';

type Imported = ReplyOf<'import-morvane-package'>;

export interface ImportNeeds {
  /** The built application's own folder. */
  appFolder: string;
  dialogs: Pick<Dialogs, 'showOpenDialog'>;
  folder: Pick<ProjectFolder, 'getConfiguredProjectFolder'>;
}

/**
 * Unpacks a package that the operator chooses into a new folder among their shows. One that isn't
 * sound leaves nothing there.
 */
export function createPackageImport(needs: ImportNeeds): () => Promise<Imported> {
  const queue = createQueue();

  /** In a thread of its own: nobody knows what a package holds, and a show may run. */
  function unpackInThread(order: ToUnpack): Promise<UnpackedPackage> {
    const file = path.join(needs.appFolder, 'main/packages/unpack-worker.js');
    const thread = new Worker(file, { workerData: order });
    return new Promise((resolve, reject) => {
      thread.once('message', (outcome: Unpacked) => {
        if (outcome.ok) resolve(outcome.package);
        else reject(new Error(outcome.error));
      });
      thread.once('error', reject);
      thread.once('exit', () => reject(new Error('The package could not be unpacked.')));
    });
  }

  const unpack = (packagePath: string, projects: string) =>
    withTemporary(path.join(projects, 'Tavolen import'), async (unpacked): Promise<Imported> => {
      return { ok: true, ...(await unpackInThread({ packagePath, projects, unpacked })) };
    });

  return async () => {
    const projects = await needs.folder.getConfiguredProjectFolder();
    const chosen = await needs.dialogs.showOpenDialog({
      title: 'Import Tavolen Package',
      defaultPath: projects,
      choose: 'file',
      filters: [{ name: 'Tavolen Package', extensions: ['tavlp', 'mvpack'] }],
    });
    const packagePath = chosen?.[0];
    return packagePath ? queue(() => unpack(packagePath, projects)) : { ok: true, canceled: true };
  };
}
