import { isUtf8 } from 'node:buffer';
import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { readRefusal } from './refusals';

/**
 * Reads a text that another program may have written. One in another encoding is refused: its
 * letters would be lost without a word.
 */
export async function readTextFile(path: string): Promise<string> {
  const bytes = await readFile(path).catch((error) => {
    throw readRefusal(path, error);
  });
  if (isUtf8(bytes)) return bytes.toString('utf8');
  throw new Error(
    `${basename(path)} is not a text in UTF-8. Save it as UTF-8 in the program that wrote it.`,
  );
}
