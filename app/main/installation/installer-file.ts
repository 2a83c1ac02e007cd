import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { text } from 'node:stream/consumers';
import { powershell } from '../../platform/powershell';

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

interface InstallerCommand {
  program: string;
  args: string[];
  /** Written to the program, which ends once the installer has started. */
  input?: string;
}

/**
 * How an installer is started. Only the shell of Windows starts .msi files, and asks for the rights
 * that an installer wants. The path goes there in Base64, and so comes back why it failed, since
 * programs on Windows pass letters to each other in an alphabet that differs from one machine to the
 * next. What PowerShell itself prints as an error is XML.
 */
export function installerCommand(system: NodeJS.Platform, path: string): InstallerCommand {
  if (system !== 'win32') return { program: path, args: [] };
  return { ...powershell(START), input: Buffer.from(path).toString('base64') };
}

const START = `
$ErrorActionPreference = 'Stop'
try {
  $path = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String(($input | Select-Object -First 1)))
  Start-Process -FilePath $path
} catch {
  $reason = [Text.Encoding]::UTF8.GetBytes($_.Exception.Message)
  [Console]::Out.Write([Convert]::ToBase64String($reason))
  exit 1
}
`;

/** Resolves once the installer runs; it goes on without us. Rejects with why it doesn't. */
export async function startInstaller(path: string): Promise<void> {
  const { program, args, input } = installerCommand(process.platform, path);
  if (input === undefined) {
    const installer = spawn(program, args, { detached: true, stdio: 'ignore' });
    await once(installer, 'spawn');
    installer.unref();
    return;
  }
  const starter = spawn(program, args, { stdio: ['pipe', 'pipe', 'ignore'], windowsHide: true });
  starter.stdin.on('error', () => {}).end(input);
  const [said, [exitCode]] = await Promise.all([text(starter.stdout), once(starter, 'close')]);
  if (exitCode === 0) return;
  const reason = Buffer.from(said, 'base64').toString();
  throw new Error(reason || 'Windows did not start the installer.');
}
