import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Handlers } from '../../bridge/operations';
import type { RecoveryCandidate, WhoseSnapshot } from '../../bridge/requests/shows';
import type { Clock } from '../../morvane-core/clock';
import { fileNameOf } from '../../morvane-core/file-address';
import { numberOf, recordOf, textOf } from '../../morvane-core/settings/stored-values';
import { lookAt, type Seen } from '../files/look-at';
import { createSnapshotFiles } from './snapshot-files';
import { createTextCollector } from './text-pieces';

/** Snapshots of unsaved work: one file for each show, and one for all that were never saved. */
type RecoveryHandlers = Pick<
  Handlers,
  | 'writeRecoverySnapshot'
  | 'clearRecoverySnapshot'
  | 'getRecoveryCandidate'
  | 'discardRecoveryCandidate'
>;

export function createRecoveryStore(needs: {
  userData: string;
  date: Clock['date'];
  /** Whether the operator wants snapshots. */
  isOn(): Promise<boolean>;
}): RecoveryHandlers {
  const files = createSnapshotFiles(join(needs.userData, 'Recovery'));
  const texts = createTextCollector();

  /**
   * When the files of shows were written last, as far as they were ever seen: a drive may be gone by
   * now. A snapshot keeps it, since a network drive has a clock of its own: by ours, a file may seem to
   * be from the future.
   */
  const modified = new Map<string, number>();

  async function describe(projectPath: string) {
    const show = await lookAtShow(projectPath);
    if (typeof show === 'object') modified.set(projectPath, show.modifiedMs);
    return {
      id: recoveryIdFor(projectPath),
      projectPath,
      projectName: fileNameOf(projectPath) || 'Untitled',
      savedAt: needs.date(),
      showModifiedMs: modified.get(projectPath) ?? 0,
    };
  }

  /** The newest of these snapshots that holds more than its show's file. */
  async function findCandidate(whose: WhoseSnapshot): Promise<RecoveryCandidate | null> {
    for (const found of await files.newestFirst()) {
      if (typeof whose === 'object' && found.id !== recoveryIdFor(whose.path)) continue;
      const snapshot = await readSnapshot(found.file);
      if (!snapshot) continue;
      const { showModifiedMs, ...candidate } = snapshot;
      const { projectPath } = candidate;
      if (!modified.has(projectPath)) modified.set(projectPath, showModifiedMs);
      const show = await lookAtShow(projectPath);
      const hasLostFile = show === 'missing';
      if (whose === 'newest without a file' && !hasLostFile) continue;
      const modifiedMs = typeof show === 'object' ? show.modifiedMs : 0;
      const isSaved = modifiedMs > showModifiedMs && modifiedMs >= found.updatedAt;
      if (!isSaved) return { ...candidate, ...found, hasLostFile };
    }
    return null;
  }

  return {
    async writeRecoverySnapshot(from, { projectPath, ...piece }) {
      if (!piece.data) return { ok: false, error: 'Recovery data is empty.' };
      const pieces = texts.add(from, piece);
      if (!pieces) {
        // Then the page needn't send the others.
        const isSkipped = piece.at === 0 && !(await needs.isOn());
        return isSkipped ? { ok: true, skipped: true } : { ok: true };
      }
      const file = await files.write(recoveryIdFor(projectPath), async () =>
        (await needs.isOn()) ? snapshotText(await describe(projectPath), pieces) : null,
      );
      return file ? { ok: true, file } : { ok: true, skipped: true };
    },
    async clearRecoverySnapshot(_from, showPath) {
      await files.clear(recoveryIdFor(showPath));
      return { ok: true };
    },
    getRecoveryCandidate: async (_from, whose) => ({
      ok: true,
      candidate: await findCandidate(whose),
    }),
    async discardRecoveryCandidate(_from, id) {
      await files.clear(id.replace(/[^0-9a-f]/gi, ''));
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

/** What stands at the show's path. A show that was never saved has none. */
async function lookAtShow(showPath: string): Promise<Seen | undefined> {
  const [show] = await lookAt(showPath ? [showPath] : []);
  return show;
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
