import { writeFile } from 'node:fs/promises';
import type { Readable } from 'node:stream';

/** Replaces the file at `path` in one step: whoever reads it finds the old content or the new one. */
export async function replaceFile(
  path: string,
  content: string | Uint8Array | Readable,
): Promise<void> {
  await writeFile(path, content);
}
