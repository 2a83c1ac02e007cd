import { readFile, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import type { ReplyOf } from '../../bridge/operations';
import { createQueue } from '../../morvane-core/queue';
import { isRecord, recordOf, textOf } from '../../morvane-core/settings/stored-values';
import { unpackArchive } from '../../platform/archive';
import type { Dialogs } from '../../platform/dialogs';
import { exists } from '../files/exists';
import { insist, replaceFile, temporaryFor } from '../files/replace-file';
import type { ProjectFolder } from '../shows/project-folder';
import type { StartupState } from '../shows/startup-state';
import {
  MORVANE_PACKAGE_FORMAT,
  MORVANE_PACKAGE_VERSION,
  type PackageManifest,
  pathInPackage,
  rewriteImportedPackageMedia,
  sanitizePortableName,
} from './package-plan';

type Imported = ReplyOf<'import-morvane-package'>;

export interface ImportNeeds {
  dialogs: Pick<Dialogs, 'showOpenDialog'>;
  folder: Pick<ProjectFolder, 'getConfiguredProjectFolder'>;
  startupState: Pick<StartupState, 'rememberProject'>;
}

/**
 * Unpacks a package that the operator chooses into a new folder among their shows. One that isn't
 * sound leaves nothing there.
 */
export function createPackageImport(needs: ImportNeeds): () => Promise<Imported> {
  const inTurn = createQueue();

  async function unpack(packagePath: string, projects: string): Promise<Imported> {
    const unpacked = await temporaryFor(path.join(projects, 'Tavolen import'));
    try {
      const files = await unpackArchive(packagePath, unpacked);
      const read = async (file: string) =>
        JSON.parse((await readFile(path.join(unpacked, file), 'utf8')).replace(/^\uFEFF/, ''));
      if (!files.includes('manifest.json')) {
        throw new Error('This package does not contain a Tavolen-compatible manifest.');
      }
      const manifest = checkManifest(await read('manifest.json'));
      const projectFile = pathInPackage(textOf(manifest.projectFile)) ?? '';
      const packaged = files.includes(projectFile) ? await read(projectFile) : null;
      if (!isRecord(packaged)) throw new Error('The packaged Tavolen project file is missing.');

      const name = textOf(manifest.projectName, path.parse(projectFile).name);
      const importFolder = await uniqueDirectoryPath(
        path.join(projects, sanitizePortableName(name)),
      );
      const { show, missingMedia } = rewriteImportedPackageMedia(packaged, importFolder, files);
      await replaceFile(path.join(unpacked, projectFile), JSON.stringify(show, null, 2));
      await insist(() => rename(unpacked, importFolder));

      const showPath = path.join(importFolder, projectFile);
      await needs.startupState.rememberProject(showPath);
      return {
        ok: true,
        canceled: false,
        path: showPath,
        data: JSON.stringify(show),
        packagePath,
        importFolder,
        mediaCount: listOf(manifest.media).length,
        missingMedia: [...listOf(manifest.missingMedia), ...missingMedia],
        externalMedia: listOf(manifest.externalMedia),
      };
    } finally {
      await rm(unpacked, { recursive: true, force: true }).catch(() => {});
    }
  }

  return async () => {
    const projects = await needs.folder.getConfiguredProjectFolder();
    const chosen = await needs.dialogs.showOpenDialog({
      title: 'Import Tavolen Package',
      defaultPath: projects,
      choose: 'file',
      filters: [{ name: 'Tavolen Package', extensions: ['tavlp', 'mvpack'] }],
    });
    const packagePath = chosen?.[0];
    return packagePath ? inTurn(() => unpack(packagePath, projects)) : { ok: true, canceled: true };
  };
}

function checkManifest(value: unknown): Partial<PackageManifest> {
  const manifest: Partial<PackageManifest> = recordOf(value);
  if (manifest.packageFormat !== MORVANE_PACKAGE_FORMAT) {
    throw new Error('This is not a supported Tavolen package.');
  }
  const version = Number(manifest.formatVersion) || 0;
  if (version > MORVANE_PACKAGE_VERSION) {
    throw new Error(`This package requires a newer Tavolen package format (v${version}).`);
  }
  return manifest;
}

async function uniqueDirectoryPath(base: string): Promise<string> {
  let free = base;
  for (let number = 2; await exists(free); number++) free = `${base} (${number})`;
  return free;
}

/** Whoever wrote the manifest may have put anything there. */
function listOf<Item>(value: readonly Item[] | undefined): Item[] {
  return Array.isArray(value) ? value : [];
}
