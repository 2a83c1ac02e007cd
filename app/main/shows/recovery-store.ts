import { createHash } from 'node:crypto';
import { mkdir, readdir, readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { Handlers } from '../../bridge/operations';
import type { RecoveryCandidate } from '../../bridge/requests/shows';
import type { Clock } from '../../morvane-core/clock';
import { fileNameOf } from '../../morvane-core/file-address';
import { numberOf, recordOf, textOf } from '../../morvane-core/settings/stored-values';
import { lookAt } from '../files/look-at';
import { replaceFile } from '../files/replace-file';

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
    async 'project-recovery:write'(_from, { projectPath = '', data }) {
      if (!(await needs.isOn())) return { ok: true, skipped: true };
      if (!data) return { ok: false, error: 'Recovery data is empty.' };
      const id = recoveryIdFor(projectPath);
      const projectName = fileNameOf(projectPath) || 'Untitled';
      const showModifiedMs = await findModified(projectPath);
      const savedAt = needs.date();
      const snapshot = { id, projectPath, projectName, savedAt, data, showModifiedMs };
      await mkdir(folder, { recursive: true });
      await replaceFile(fileOf(id), JSON.stringify(snapshot, null, 2));
      return { ok: true, file: fileOf(id) };
    },
    async 'project-recovery:clear'(_from, showPath) {
      await rm(fileOf(recoveryIdFor(showPath)), { force: true });
      return { ok: true };
    },
    'project-recovery:get-candidate': async (_from, ofPath) => ({
      ok: true,
      candidate: await findCandidate(ofPath),
    }),
    async 'project-recovery:discard'(_from, id) {
      await rm(fileOf(id.replace(/[^0-9a-f]/gi, '')), { force: true });
      return { ok: true };
    },
  };
}

function recoveryIdFor(showPath: string): string {
  return createHash('sha1')
    .update(showPath || 'untitled')
    .digest('hex');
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
