import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { openOutside } from '../../platform/open-outside';

const INSTALLER =
  /^(?:Tavolen|Morvane)\s*Setup[\s_-]*v?[\s_-]*(\d+(?:\.\d+){1,3})(?:[\s_-].*)?\.(?:exe|msi)$/i;

/** The version that an installer's name tells; null for any other file. */
export function installerVersion(fileName: string): string | null {
  return INSTALLER.exec(fileName)?.[1] ?? null;
}

/** Below 0 when the first version is the older one. Missing numbers are 0. */
export function compareVersions(one: string, other: string): number {
  const numbersOf = (version: string) =>
    (/\d+(?:\.\d+){1,3}/.exec(version)?.[0] ?? '').split('.').map(Number);
  const [first, second] = [numbersOf(one), numbersOf(other)];
  for (let at = 0; at < 4; at += 1) {
    const difference = (first[at] ?? 0) - (second[at] ?? 0);
    if (difference !== 0) return difference;
  }
  return 0;
}

/** Resolves once the installer runs; it goes on without us. Rejects with why it doesn't. */
export async function startInstaller(path: string): Promise<void> {
  // Only the shell of Windows starts .msi files, and asks for the rights that an installer wants.
  if (process.platform === 'win32') return openOutside(path);
  const installer = spawn(path, { detached: true, stdio: 'ignore' });
  await once(installer, 'spawn');
  installer.unref();
}
