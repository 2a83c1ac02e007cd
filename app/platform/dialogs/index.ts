import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname } from 'node:path';
import { text } from 'node:stream/consumers';
import type { Call, DialogProgram, Start } from './dialog-program';
import type { Dialogs } from './dialogs';
import { kdialog } from './kdialog';
import { findLeash } from './leash';
import { osascript } from './osascript';
import { windowsDialogs } from './windows';
import { zenity } from './zenity';

export type * from './dialogs';
export { type Answer, createScriptedDialogs } from './scripted';
export { whileOpen } from './while-open';

/** The dialogs of this machine's desktop. `appFolder` is that of the built application. */
export function createDesktopDialogs(appFolder: string): Dialogs {
  const programs = dialogPrograms(process.platform, process.env.XDG_CURRENT_DESKTOP, appFolder);
  let lastFolder = homedir();

  async function startAt(path?: string): Promise<Start> {
    if (!path) return { folder: lastFolder, name: '' };
    if (await isFolder(path)) return { folder: path, name: '' };
    const folder = dirname(path);
    return { folder: (await isFolder(folder)) ? folder : lastFolder, name: basename(path) };
  }

  async function show<Answer>(
    callOf: (program: DialogProgram) => Call<Answer>,
    dismissed: Answer,
    signal?: AbortSignal,
  ): Promise<Answer> {
    for (const program of programs) {
      try {
        return await run(callOf(program), signal);
      } catch (error) {
        if (signal?.aborted) return dismissed;
        if (!(error instanceof Error && 'code' in error && error.code === 'ENOENT')) throw error;
      }
    }
    throw new Error('This machine has no program that shows dialogs. Install zenity.');
  }

  return {
    async showOpenDialog(options) {
      const start = await startAt(options.defaultPath);
      const paths = await show((program) => program.open(options, start), null, options.signal);
      if (paths?.[0]) lastFolder = dirname(paths[0]);
      return paths;
    },
    async showSaveDialog(options) {
      const start = await startAt(options.defaultPath);
      const path = await show((program) => program.save(options, start), null, options.signal);
      if (path) lastFolder = dirname(path);
      return path;
    },
    showMessageBox: (options) =>
      show((program) => program.box(options), options.cancelId, options.signal),
  };
}

/** In the order in which they are tried. */
function dialogPrograms(system: NodeJS.Platform, desktop = '', appFolder: string): DialogProgram[] {
  if (system === 'win32') return [windowsDialogs(appFolder)];
  if (system === 'darwin') return [osascript];
  return /kde/i.test(desktop) ? [kdialog, zenity] : [zenity, kdialog];
}

/** The dialog never outlives this process. */
async function run<Answer>(call: Call<Answer>, signal?: AbortSignal): Promise<Answer> {
  const leash = await findLeash();
  const [program = '', ...args] = [...leash.words, call.program, ...call.args];
  const dialog = spawn(program, args, {
    stdio: ['pipe', 'pipe', 'ignore'],
    signal,
    windowsHide: true,
  });
  const end = () => dialog.kill();
  process.on('exit', end);
  try {
    dialog.stdin.on('error', () => {}).end(call.input);
    const [output, [exitCode]] = await Promise.all([text(dialog.stdout), once(dialog, 'close')]);
    if (leash.isMissing(exitCode)) throw Object.assign(new Error(), { code: 'ENOENT' });
    return call.answer(output, exitCode);
  } catch (error) {
    // What can't be read is no answer but the program's failure.
    if (error instanceof SyntaxError) throw new Error(`${call.program} could not show the dialog.`);
    throw error;
  } finally {
    process.off('exit', end);
  }
}

async function isFolder(path: string): Promise<boolean> {
  const found = await stat(path).catch(() => null);
  return found?.isDirectory() ?? false;
}
