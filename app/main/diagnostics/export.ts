/*
 * Gathers the records as JSON and the newest log, asks the operator for a place, and writes one
 * ZIP file there. The archive is packed only after the questions are answered, so a refusal leaves
 * the disk as it was. Trouble with the logs is passed over, while a failure to write rejects.
 */
import { readdir, readFile, stat } from 'node:fs/promises';
import path from 'node:path';
import type { DialogPage, ReplyOf } from '../../bridge/operations';
import type { Clock } from '../../morvane-core/clock';
import { type ArchiveFile, packArchive } from '../../platform/archive';
import { completedPath } from '../files/completed-path';
import { replaceFile } from '../files/replace-file';
import type { PageDialogs } from '../page-dialogs';

export interface ExportNeeds {
  dialogs: PageDialogs;
  date: Clock['date'];
  logFolder: string;
  documentsFolder: Promise<string>;
}

/** Packs the records and the newest log into one file, at a place that the operator chooses. */
export async function exportDiagnostics(
  from: DialogPage,
  { dialogs, date, logFolder, documentsFolder }: ExportNeeds,
  records: Readonly<Record<string, object>>,
): Promise<ReplyOf<'exportDiagnostics'>> {
  const now = date();
  const files = Object.entries(records).map(([name, record]) =>
    file(name, Buffer.from(JSON.stringify(record, null, 2))),
  );
  // Undefined when the folder can't be read or holds no file.
  const log = await findLatestLogFile(logFolder);
  // A log that can't be read is no reason to send nothing.
  const logged = log && (await readFile(log).catch(() => null));
  // An empty log is packed as well, since an empty buffer is still truthy.
  if (log && logged) files.push(file(path.basename(log), logged));

  // Windows allows no colons in file names: 18:04:05.000Z becomes 18-04-05-000Z.
  const stamp = now.toISOString().replace(/[:.]/g, '-');
  const chosen = await dialogs.showSaveDialog(from, {
    title: 'Export Tavolen Diagnostics',
    defaultPath: path.join(await documentsFolder, `Tavolen_Diagnostics_${stamp}.zip`),
    filters: [{ name: 'ZIP Archive', extensions: ['zip'] }],
  });
  // "show" becomes "show.zip", and "show.ZIP" stays. The dialog knew only the chosen name, so a
  // file at the completed one needs a question of its own.
  const target =
    chosen &&
    (await completedPath(
      from,
      dialogs,
      chosen,
      chosen.replace(/(\.zip)?$/i, (end) => end || '.zip'),
    ));
  // Empty when either question was refused.
  if (!target) return { ok: false, canceled: true };
  await replaceFile(target, packArchive(files, now));
  return { ok: true, path: target };
}

/** The log that was written last, in this folder or below. */
async function findLatestLogFile(folder: string): Promise<string | undefined> {
  // A folder that can't be read counts as empty.
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  const looks = entries
    .filter((entry) => entry.isFile())
    .map(async ({ parentPath, name }) => {
      const file = path.join(parentPath, name);
      // A log can vanish between the listing and this look; it then sorts last.
      const { mtimeMs } = await stat(file).catch(() => ({ mtimeMs: Number.NEGATIVE_INFINITY }));
      return { file, mtimeMs };
    });
  const files = await Promise.all(looks);
  return files.sort((one, other) => other.mtimeMs - one.mtimeMs)[0]?.file;
}

/**
 * The size is in bytes, and the content comes as a single piece.
 */
function file(name: string, content: Buffer): ArchiveFile {
  return { name, compress: true, size: content.length, content: () => [content] };
}
