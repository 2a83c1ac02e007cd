import { stat } from 'node:fs/promises';

/** Answers another text when the file was written again. Throws when it is no regular file. */
export async function identify(file: string): Promise<string> {
  const found = await stat(file).catch((error) => {
    throw new Error(
      error.code === 'ENOENT'
        ? `${file} was not found.`
        : `${file} can't be read: ${error.message}`,
    );
  });
  if (!found.isFile()) throw new Error(`${file} is not a file.`);
  return `${file}|${found.size}|${found.mtimeMs}`;
}
