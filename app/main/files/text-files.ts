import { resolve } from 'node:path';
import { createSystemClock } from '../../morvane-core/clock';
import { within } from '../../morvane-core/within';
import { inFileProcess, LONGEST_SILENCE_MS, type Outcome } from './file-process';
import { fileWork } from './file-work';
import { silentFile, silentFolder } from './refusals';
import { temporaryOf } from './replace-file';

/**
 * Shows, wherever the operator keeps them. A drive that is gone, or takes nothing more, refuses after
 * twenty seconds, and holds up no other one meanwhile.
 */

const clock = createSystemClock();

/**
 * What is being written to each file. A write that was given up counts until its process is gone: it
 * may still take its place when the drive answers again, and what is saved then has to come after it.
 */
const underWay = new Map<string, Promise<unknown>>();

/** Reads a text in JSON, as it is once all that is being written there has its place. */
export async function readTextFile(path: string): Promise<string> {
  const outcome = await inTurn(path, () => inFileProcess('read', path));
  switch (outcome.kind) {
    case 'done':
      return outcome.result;
    case 'failed':
      throw new Error(outcome.error);
    case 'silent':
      throw silentFile(path);
    case 'nobody':
      return fileWork.read(path, alone());
  }
}

/** Replaces the file by this text, which comes in pieces, as `replaceFile` does. */
export async function writeTextFile(path: string, pieces: readonly string[]): Promise<void> {
  const writing = inTurn(path, async () => {
    const outcome = await inFileProcess('write', path, pieces);
    if (outcome.kind === 'nobody') await fileWork.write(path, alone(pieces));
    return outcome;
  });
  const ended = writing.then(
    async (outcome) => {
      if (outcome.kind !== 'silent') return;
      await inFileProcess('remove', temporaryOf(path, await outcome.gone));
    },
    () => {},
  );
  const key = resolve(path);
  underWay.set(key, ended);
  ended.then(() => underWay.get(key) === ended && underWay.delete(key));

  const outcome = await writing;
  if (outcome.kind === 'failed') throw new Error(outcome.error);
  if (outcome.kind === 'silent') throw silentFolder(path);
}

/** Does it once all has ended that is being written to this file. */
async function inTurn<Result>(
  path: string,
  work: () => Promise<Outcome<Result>>,
): Promise<Outcome<Result>> {
  const before = underWay.get(resolve(path));
  if (!before) return work();
  const isOver = await within(
    clock,
    LONGEST_SILENCE_MS,
    before.then(() => true),
  );
  return isOver ? work() : { kind: 'silent', gone: before.then(() => 0) };
}

/** For work that this process does itself, since it can start no other one. */
const alone = (pieces: readonly string[] = []) => ({
  pieces,
  giveSign() {},
  isWanted: () => true,
});
