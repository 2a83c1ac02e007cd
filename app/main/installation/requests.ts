/*
 * Answers what pages ask about the installation: choosing and starting an update installer,
 * reading and restoring the Windows file association, and telling what the program is. An update
 * takes two requests: the first lets the operator choose a file and returns its path and version,
 * the second takes a path, closes the workspace, starts the installer and then quits. The
 * association requests pass prepared arguments to `reg` and turn its output into a status.
 * Expected refusals come back as `ok: false`, while a failing installer start or registry write
 * rejects.
 */
import { execFile } from 'node:child_process';
import path from 'node:path';
import { isSea } from 'node:sea';
import { promisify } from 'node:util';
import type { Handlers } from '../../bridge/operations';
import type { installationRequests } from '../../bridge/requests/diagnostics';
import { ABOUT } from '../../morvane-core/about';
import { APP_VERSION } from '../../morvane-core/app-version';
import type { Clock } from '../../morvane-core/clock';
import { errorText } from '../../morvane-core/error-text';
import { openOutside } from '../../platform/open-outside';
import { windowsProgram } from '../../platform/windows-programs';
import { exists } from '../files/exists';
import type { PageDialogs } from '../page-dialogs';
import { associationQueries, associationWrites, readAssociation } from './file-association';
import { compareVersions, installerVersion, startInstaller } from './installer-file';

/** The page hears that the installer has started before its window goes. */
const QUIT_DELAY_MS = 300;
const EXTENSION = '.tavl';

interface InstallationNeeds {
  clock: Clock;
  dialogs: Pick<PageDialogs, 'showOpenDialog'>;
  /** As by the workspace's close button; false when the operator keeps it open. */
  closeWorkspace(): Promise<boolean>;
  quit(): void;
}

/** Updates from installer files, the program that opens show files, and what the program is. */
export function createInstallationRequests({
  clock,
  dialogs,
  closeWorkspace,
  quit,
}: InstallationNeeds): Pick<Handlers, keyof typeof installationRequests> {
  const supported = process.platform === 'win32';
  // True when the program runs as a single executable, in which case `process.execPath` is the
  // program itself.
  const packaged = isSea();

  return {
    async openUpdateInstaller(from) {
      const [filePath] =
        (await dialogs.showOpenDialog(from, {
          title: 'Open Tavolen Update Installer',
          choose: 'file',
          filters: [
            { name: 'Tavolen Installer', extensions: ['exe', 'msi'] },
            { name: 'Executable Installer', extensions: ['exe'] },
            { name: 'Windows Installer', extensions: ['msi'] },
          ],
        })) ?? [];
      // Closing the dialog and choosing nothing both end up here, as a cancellation without an
      // error text.
      if (!filePath) return { ok: false, canceled: true };
      const newVersion = installerVersion(path.basename(filePath));
      if (newVersion === null) {
        const error = 'Please select a valid Tavolen or legacy Morvane installer (.exe or .msi).';
        return { ok: false, error };
      }
      // An older version is no refusal: the answer stays `ok`, and the flag leaves the decision to
      // the page.
      const isOlder = compareVersions(newVersion, APP_VERSION) < 0;
      return { ok: true, filePath, currentVersion: APP_VERSION, newVersion, isOlder };
    },

    async launchUpdateInstaller(_from, filePath) {
      // The path arrives with a request of its own, so the file may have gone since it was chosen;
      // existence and name are both tested here.
      if (!filePath || !(await exists(filePath))) {
        return { ok: false, error: 'Installer file was not found.' };
      }
      if (installerVersion(path.basename(filePath)) === null) {
        const error = 'The selected file is not a valid Tavolen or legacy Morvane installer.';
        return { ok: false, error };
      }
      // Asked before the installer starts: when the operator keeps the workspace open, nothing has
      // been started yet.
      if (!(await closeWorkspace())) return { ok: false, canceled: true };
      // When this rejects, the quit below is not scheduled, and the program goes on running with
      // its workspace closed.
      await startInstaller(filePath);
      clock.after(QUIT_DELAY_MS, quit);
      return { ok: true };
    },

    getAboutInfo: () => ({ ok: true, ...ABOUT }),

    async getFileAssociationStatus() {
      const known = { ok: true, extension: EXTENSION, supported, packaged } as const;
      if (!supported) return { ...known, registered: false };
      // `reg` fails for a key that isn't there, which here means not registered rather than an
      // error. The results keep the order of the queries: first the extension, then the command.
      const [extension, command] = await Promise.all(
        associationQueries.map((query) => reg(query).catch(() => undefined)),
      );
      return { ...known, ...readAssociation(extension, command) };
    },

    async restoreFileAssociation() {
      if (!supported) {
        return { ok: false, error: 'File association restore is available on Windows only.' };
      }
      // Otherwise `process.execPath` would be Node's own executable, and show files would be
      // registered to open with that.
      if (!packaged) {
        const error = 'Install Tavolen first to register the .tavl file association.';
        return { ok: false, error };
      }
      // One write after the other; the first that fails rejects the request and leaves the earlier
      // ones in place. `/f` overwrites without asking, so the whole list can be run again.
      for (const write of associationWrites(process.execPath)) await reg(write);
      return {
        ok: true,
        registered: true,
        extension: EXTENSION,
        note: 'Tavolen file association was restored. Windows may keep an existing user-selected default app until you change it in Default Apps.',
      };
    },

    async openDefaultAppsSettings() {
      if (!supported) {
        return { ok: false, error: 'Windows Default Apps is only available on Windows.' };
      }
      await openOutside('ms-settings:defaultapps');
      return { ok: true };
    },
  };
}

/** What the registry's own tool prints; it fails with what that says is wrong. */
async function reg(args: readonly string[]): Promise<string> {
  try {
    const { stdout } = await promisify(execFile)(windowsProgram('reg'), args, {
      windowsHide: true,
    });
    return stdout;
  } catch (error) {
    // A failed `execFile` puts what the tool printed on the error. That text comes first, as it
    // says more than the exit code.
    const { stderr = '', stdout = '' } = error as { stderr?: string; stdout?: string };
    const said = stderr.trim() || stdout.trim() || errorText(error);
    throw new Error(said || 'Windows registry update failed.');
  }
}
