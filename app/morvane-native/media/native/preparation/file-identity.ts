/** What stands at a path, or why nobody can tell. A drive that is gone may take long to answer. */
export type LookAtFile = (
  file: string,
) => Promise<
  { isFile: boolean; size: number; modifiedMs: number } | { error: string; isMissing: boolean }
>;

/** Answers another text when the file was written again. Throws when it is no regular file. */
export async function identify(file: string, lookAtFile: LookAtFile): Promise<string> {
  const found = await lookAtFile(file);
  if ('error' in found) {
    throw new Error(
      found.isMissing ? `${file} was not found.` : `${file} can't be read: ${found.error}`,
    );
  }
  if (!found.isFile) throw new Error(`${file} is not a file.`);
  return `${file}|${found.size}|${found.modifiedMs}`;
}
