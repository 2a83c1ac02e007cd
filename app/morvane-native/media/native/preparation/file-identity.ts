/** What stands at a path, or why nobody can tell. A drive that is gone may take long to answer. */
export type LookAtFile = (
  file: string,
) => Promise<
  | { isFile: boolean; size: number; modifiedMs: number; fileNumber: string }
  | { error: string; isMissing: boolean }
>;

export interface FileIdentity {
  /** Another one when the file was written again. */
  identity: string;
  /** Another one when another file has its place; empty where the drive can't tell. */
  fileNumber: string;
}

/** Throws when it is no regular file. */
export async function identify(file: string, lookAtFile: LookAtFile): Promise<FileIdentity> {
  const found = await lookAtFile(file);
  if ('error' in found) {
    throw new Error(
      found.isMissing ? `${file} was not found.` : `${file} can't be read: ${found.error}`,
    );
  }
  if (!found.isFile) throw new Error(`${file} is not a file.`);
  const { size, modifiedMs, fileNumber } = found;
  return { identity: `${file}|${size}|${modifiedMs}`, fileNumber };
}
