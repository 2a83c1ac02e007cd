import type { ChildProcess } from 'node:child_process';
import path from 'node:path';
import type { fileWork } from './file-work';
import { startNodeProgram } from './node-program';

type Work = keyof typeof fileWork;
type ResultOf<Kind extends Work> = Awaited<ReturnType<(typeof fileWork)[Kind]>>;

export type ToWorker =
  | { number: number; work: Work; path: string }
  /** Of the text to write; null is its end. */
  | { number: number; piece: string | null }
  | { number: number; givenUp: true };

export type FromWorker =
  | 'ready'
  | { number: number; isSign: true }
  | { number: number; result: unknown }
  | { number: number; error: string };

/**
 * What has become of the work. `silent`: the drive does not answer, and what hangs there ends with
 * `gone`, which tells the number of its process. `nobody`: there is no other process, so the work
 * wasn't done.
 */
export type Outcome<Result> =
  | { kind: 'done'; result: Result }
  | { kind: 'failed'; error: string }
  | { kind: 'silent'; gone: Promise<number> }
  | { kind: 'nobody' };

/** A disk that sleeps takes some seconds to answer. */
export const LONGEST_SILENCE_MS = 20_000;
/** So much can wait for a drive that is gone, and the rest is still done. */
const AT_ONCE = 128;
const MOST_HANGING_LOOKS = AT_ONCE / 2;

interface FileProcess {
  child: ChildProcess;
  ready: Promise<void>;
  gone: Promise<number>;
  /** So many looks hang there for which nobody waits any more. */
  hangingLooks: number;
  /** Who waits for the end of the work, by its number. */
  waiting: Map<number, { hear(message: Exclude<FromWorker, 'ready'>): void; lose(): void }>;
}

let current: FileProcess | null = null;
let lastNumber = 0;

/** Resolves when the process that will be asked next answers, however its drives do. */
export async function fileProcessReady(): Promise<void> {
  current ??= start();
  await current.ready;
}

/**
 * Has another process do this. A drive that is gone can hold it up for minutes: only four such works
 * would stop all that this process does with files, and one would keep it from ending.
 */
export function inFileProcess<Kind extends Work>(
  work: Kind,
  path: string,
  pieces: Iterable<string> = [],
): Promise<Outcome<ResultOf<Kind>>> {
  // Looks at media on a drive that is gone may have taken all places, and the show lies elsewhere.
  if (work !== 'look' && current && current.waiting.size >= AT_ONCE) current = null;
  current ??= start();
  const used = current;
  const { child, waiting, gone } = used;
  lastNumber += 1;
  const number = lastNumber;

  return new Promise((resolve) => {
    let limit: NodeJS.Timeout;
    let isBegun = false;
    const end = (outcome: Outcome<ResultOf<Kind>>) => {
      clearTimeout(limit);
      waiting.delete(number);
      if (waiting.size === 0) rest(used);
      resolve(outcome);
    };
    const giveUp = () => {
      used.hangingLooks += 1;
      // To start a process holds the sound up for a moment, and media are looked at again and again.
      const goesOn = work === 'look' && isBegun && used.hangingLooks < MOST_HANGING_LOOKS;
      // The others may still get their answers; what comes next is done by another process.
      if (!goesOn && current === used) current = null;
      send(child, { number, givenUp: true });
      end({ kind: 'silent', gone });
    };
    const awaitSign = () => {
      clearTimeout(limit);
      limit = setTimeout(giveUp, LONGEST_SILENCE_MS);
    };
    waiting.set(number, {
      hear(message) {
        isBegun = true;
        if ('isSign' in message) awaitSign();
        else if ('error' in message) end({ kind: 'failed', error: message.error });
        else end({ kind: 'done', result: message.result as ResultOf<Kind> });
      },
      lose: () => end({ kind: 'nobody' }),
    });
    awaitSign();
    child.channel?.ref();
    send(child, { number, work, path });
    if (work === 'write') sendText(child, number, pieces);
  });
}

/** Piece by piece: as a whole, a big show would hold this process up. */
async function sendText(child: ChildProcess, number: number, pieces: Iterable<string>) {
  for (const piece of pieces) await send(child, { number, piece });
  await send(child, { number, piece: null });
}

/** Resolves when the message is on its way. When it can't be sent, the process is gone. */
function send(child: ChildProcess, message: ToWorker): Promise<void> {
  return new Promise((resolve) => {
    child.send(message, () => resolve());
  });
}

/** A process that waits for work must not keep this one from ending. */
function rest(used: FileProcess): void {
  if (used === current) used.child.channel?.unref();
  else used.child.kill('SIGKILL');
}

function start(): FileProcess {
  const child = startNodeProgram(programFile(), { UV_THREADPOOL_SIZE: String(AT_ONCE) });
  const waiting: FileProcess['waiting'] = new Map();
  const lose = () => {
    if (current === started) current = null;
    for (const { lose } of [...waiting.values()]) lose();
    child.kill('SIGKILL');
  };
  const started: FileProcess = {
    child,
    waiting,
    hangingLooks: 0,
    ready: new Promise((resolve) => child.once('message', () => resolve())),
    gone: new Promise((resolve) => child.once('exit', () => resolve(child.pid ?? 0))),
  };
  child.on('message', (message: FromWorker) => {
    if (message === 'ready') return;
    const waits = waiting.get(message.number);
    if (waits) waits.hear(message);
    else if (!('isSign' in message)) started.hangingLooks -= 1;
  });
  child.on('error', lose).once('exit', lose);
  child.unref();
  return started;
}

/** Built, this module is a part of another file, which stands somewhere in the same folder `main`. */
function programFile(): string {
  const { dirname, filename } = import.meta;
  const main = dirname.replace(/^(.*[\\/]app[\\/]main)([\\/].*)?$/, '$1');
  return path.join(main, `files/file-worker${path.extname(filename)}`);
}
