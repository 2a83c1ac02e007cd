import { type ChildProcess, spawn } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';

interface Found {
  isFile: boolean;
  isFolder: boolean;
  size: number;
  modifiedMs: number;
}

/** What stands at a path, or why nobody can tell. */
type FileLook = Found | { error: string; isMissing: boolean };

/** What stands at a path. `unknown`: its drive didn't answer in time, or doesn't let us look. */
export type Seen = 'missing' | 'unknown' | Found;

/**
 * What the other process runs. It is a text, since the build puts calls into functions that would
 * be missing there. Questions are numbered from 1; with 0 it says that it is ready.
 */
const LOOK = `
const { stat } = require('node:fs/promises');
process.on('message', async ([number, path]) => {
  const look = await stat(path).then(
    (found) => ({
      isFile: found.isFile(),
      isFolder: found.isDirectory(),
      size: found.size,
      modifiedMs: found.mtimeMs,
    }),
    ({ code, message }) => ({ error: message, isMissing: code === 'ENOENT' || code === 'ENOTDIR' }),
  );
  if (process.connected) process.send([number, look]);
});
process.send([0]);
`;
/** So many looks can wait for a drive that is gone, and others are still answered. */
const AT_ONCE = 128;
/** A disk that sleeps takes some seconds to answer. */
const LONGEST_LOOK_MS = 20_000;
const NO_ANSWER: FileLook = { error: 'Its drive does not answer.', isMissing: false };
const NOBODY_LOOKS: FileLook = { error: 'Nobody could look at it.', isMissing: false };

interface Looker {
  child: ChildProcess;
  ready: Promise<void>;
  /** Who waits for an answer, by the number of the question. */
  waiting: Map<number, (look: FileLook) => void>;
  /** Whoever still waits gets no answer, and the next look starts another process. */
  giveUp(): void;
}

let looker: Looker | null = null;
let questions = 0;

/**
 * Looks at one path. A process of its own does that: a network drive that is gone can hold a look
 * up for a minute, and only four in this process would stop all its work with files.
 */
export async function lookAtFile(path: string): Promise<FileLook> {
  looker ??= startLooker();
  const { child, waiting, giveUp } = looker;
  questions += 1;
  const number = questions;
  return new Promise((resolve) => {
    const limit = setTimeout(() => {
      // The others may still get their answers; the next look asks another process.
      if (looker?.child === child) looker = null;
      waiting.get(number)?.(NO_ANSWER);
    }, LONGEST_LOOK_MS);
    waiting.set(number, (look) => {
      clearTimeout(limit);
      waiting.delete(number);
      // A process that waits for questions must not keep this one from ending.
      if (waiting.size === 0) {
        if (looker?.child === child) child.channel?.unref();
        else child.kill('SIGKILL');
      }
      resolve(look);
    });
    child.channel?.ref();
    child.send([number, path], (failure) => failure && giveUp());
  });
}

/** Looks at all paths at once, for a second at most. */
export async function lookAt(paths: readonly string[]): Promise<Seen[]> {
  const looks = paths.map(lookAtFile);
  const late = looker?.ready.then(() => wait(1000, NO_ANSWER, { ref: false })) ?? NO_ANSWER;
  const seen = await Promise.all(looks.map((look) => Promise.race([look, late])));
  return seen.map((look) => {
    if ('size' in look) return look;
    return look.isMissing ? 'missing' : 'unknown';
  });
}

/**
 * Throws when the drive of this folder doesn't answer. Whoever writes there waits for long, and the
 * program can't end meanwhile.
 */
export async function insistOnAnswer(folder: string): Promise<void> {
  // A show whose media lie on a drive that is gone may have taken all places, and is saved elsewhere.
  if (looker && looker.waiting.size >= AT_ONCE) looker = null;
  if ((await lookAtFile(folder).catch(() => NOBODY_LOOKS)) !== NO_ANSWER) return;
  throw new Error(`The drive of this folder does not answer: ${folder}. Choose another one.`);
}

function startLooker(): Looker {
  const child = spawn(process.execPath, ['-e', LOOK], {
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    env: { ...process.env, UV_THREADPOOL_SIZE: String(AT_ONCE) },
    windowsHide: true,
  });
  const started: Looker = {
    child,
    ready: new Promise((resolve) => child.once('message', () => resolve())),
    waiting: new Map(),
    giveUp() {
      if (looker === started) looker = null;
      for (const answer of [...started.waiting.values()]) answer(NOBODY_LOOKS);
      child.kill('SIGKILL');
    },
  };
  child.on('message', ([number, look]: [number, FileLook]) => started.waiting.get(number)?.(look));
  child.on('error', started.giveUp).once('exit', started.giveUp);
  child.unref();
  return started;
}
