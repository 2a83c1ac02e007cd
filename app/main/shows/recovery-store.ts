import { createHash } from 'node:crypto';
import { mkdir, readdir, readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import type { Handlers, PageLoad } from '../../bridge/operations';
import type { RecoveryCandidate } from '../../bridge/requests/shows';
import type { Clock } from '../../morvane-core/clock';
import { fileNameOf } from '../../morvane-core/file-address';
import { createQueue } from '../../morvane-core/queue';
import { numberOf, recordOf, textOf } from '../../morvane-core/settings/stored-values';
import { lookAt } from '../files/look-at';
import { insist, replaceFile } from '../files/replace-file';

const ENDING = '.recovery.json';

/** Snapshots of unsaved work: one file for each show, and one for all that were never saved. */
type RecoveryHandlers = Pick<
  Handlers,
  | 'project-recovery:write'
  | 'project-recovery:clear'
  | 'project-recovery:get-candidate'
  | 'project-recovery:discard'
>;

export function createRecoveryStore(needs: {
  userData: string;
  date: Clock['date'];
  /** Whether the operator wants snapshots. */
  isOn(): Promise<boolean>;
}): RecoveryHandlers {
  const folder = join(needs.userData, 'Recovery');
  const fileOf = (id: string) => join(folder, `${id}${ENDING}`);
  /** What has come so far of the snapshot that a page sends. */
  const coming = new WeakMap<PageLoad, string[]>();
  /** The snapshot that is being written of each show. One that was cleared meanwhile isn't there. */
  const wanted = new Map<string, readonly string[]>();
  const writesInTurn = createQueue();
  /** Files come and go one at a time, so that none appears just after it was cleared. */
  const placesInTurn = createQueue();

  /** Adds a piece to those that came before it. Answers them all when it is the last one. */
  function collect(
    from: PageLoad,
    { data, at, length }: { data: string; at: number; length: number },
  ): readonly string[] | null {
    const pieces = at === 0 ? [] : (coming.get(from) ?? []);
    if (pieces.reduce((sum, piece) => sum + piece.length, 0) !== at) {
      throw new Error('A piece of the recovery data is missing.');
    }
    pieces.push(data);
    coming.set(from, pieces);
    if (at + data.length < length) return null;
    coming.delete(from);
    return pieces;
  }

  async function write(projectPath: string, pieces: readonly string[]): Promise<void> {
    const id = recoveryIdFor(projectPath);
    const about = {
      id,
      projectPath,
      projectName: fileNameOf(projectPath) || 'Untitled',
      savedAt: needs.date(),
      showModifiedMs: await findModified(projectPath),
    };
    await mkdir(folder, { recursive: true });
    await replaceFile(fileOf(id), Readable.from(snapshotText(about, pieces)), (takePlace) =>
      placesInTurn(async () => {
        if (wanted.get(id) === pieces) await takePlace();
      }),
    );
  }

  /** Waits for no snapshot that is being written: that one won't take its place any more. */
  async function clear(id: string): Promise<void> {
    wanted.delete(id);
    await placesInTurn(() => insist(() => rm(fileOf(id), { force: true })));
  }

  async function newestFirst(): Promise<{ id: string; file: string; updatedAt: number }[]> {
    const names = await readdir(folder).catch(() => []);
    const snapshots = names
      .filter((name) => name.endsWith(ENDING))
      .map(async (name) => {
        const file = join(folder, name);
        const { mtimeMs } = await stat(file);
        return { id: name.slice(0, -ENDING.length), file, updatedAt: mtimeMs };
      });
    const found = await Promise.all(snapshots.map((one) => one.catch(() => [])));
    return found.flat().sort((a, b) => b.updatedAt - a.updatedAt);
  }

  /** The newest snapshot that holds more than its show's file; of this show alone when it is named. */
  async function findCandidate(ofPath: string | null): Promise<RecoveryCandidate | null> {
    // A page may have sent its last one just before it crashed.
    await writesInTurn(async () => {});
    for (const found of await newestFirst()) {
      if (ofPath !== null && found.id !== recoveryIdFor(ofPath)) continue;
      const snapshot = await readSnapshot(found.file);
      if (!snapshot) continue;
      const { showModifiedMs, ...candidate } = snapshot;
      const modifiedMs = await findModified(candidate.projectPath);
      const isSaved = modifiedMs > showModifiedMs && modifiedMs >= found.updatedAt;
      if (!isSaved) return { ...candidate, ...found };
    }
    return null;
  }

  return {
    async 'project-recovery:write'(from, { projectPath, ...piece }) {
      if (!piece.data) return { ok: false, error: 'Recovery data is empty.' };
      const pieces = collect(from, piece);
      const id = recoveryIdFor(projectPath);
      // Noted before anything else can come, such as the order to clear it.
      if (pieces) wanted.set(id, pieces);
      try {
        if (piece.at === 0 && !(await needs.isOn())) return { ok: true, skipped: true };
        if (pieces) await writesInTurn(() => write(projectPath, pieces));
        return { ok: true, file: fileOf(id) };
      } finally {
        if (wanted.get(id) === pieces) wanted.delete(id);
      }
    },
    async 'project-recovery:clear'(_from, showPath) {
      await clear(recoveryIdFor(showPath));
      return { ok: true };
    },
    'project-recovery:get-candidate': async (_from, ofPath) => ({
      ok: true,
      candidate: await findCandidate(ofPath),
    }),
    async 'project-recovery:discard'(_from, id) {
      await clear(id.replace(/[^0-9a-f]/gi, ''));
      return { ok: true };
    },
  };
}

function recoveryIdFor(showPath: string): string {
  return createHash('sha1')
    .update(showPath || 'untitled')
    .digest('hex');
}

/** The snapshot's file in pieces: written as a whole, a big one would hold the process up. */
function* snapshotText(about: object, pieces: readonly string[]): Generator<string> {
  yield `${JSON.stringify(about, null, 2).slice(0, -'\n}'.length)},\n  "data": "`;
  for (const piece of pieces) yield JSON.stringify(piece).slice(1, -1);
  yield '"\n}';
}

/**
 * When the show's file was written last; 0 when nobody can tell. A snapshot keeps it, since a
 * network drive has a clock of its own: by ours, a file may seem to be from the future.
 */
async function findModified(showPath: string): Promise<number> {
  const [show] = showPath ? await lookAt([showPath]) : [];
  return typeof show === 'object' ? show.modifiedMs : 0;
}

async function readSnapshot(file: string) {
  try {
    const { data, projectPath, projectName, savedAt, showModifiedMs } = recordOf(
      JSON.parse(await readFile(file, 'utf8')),
    );
    if (typeof data !== 'string' || !data) return null;
    return {
      data,
      projectPath: textOf(projectPath),
      projectName: textOf(projectName, 'Untitled'),
      savedAt: textOf(savedAt),
      showModifiedMs: numberOf(showModifiedMs, 0, 0),
    };
  } catch {
    return null;
  }
}
