import { readFile } from 'node:fs/promises';

export type ReadProject =
  { ok: true; path: string; data: string } | { ok: false; error: string; path?: string };

export async function readProjectFile(path: string): Promise<ReadProject> {
  if (!path) return { ok: false, error: 'No project path selected.' };
  try {
    return { ok: true, path, data: await readFile(path, 'utf8') };
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : String(error), path };
  }
}
