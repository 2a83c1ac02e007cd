import { fileNameOf } from '../../../morvane-core/file-address';

/** The file that the open show belongs to. */
export interface ShowFile {
  /** Null for a show that was never saved. */
  readonly path: string | null;
  /** For titles: "Untitled", or the file's name without its extension. */
  readonly name: string;
  /** The file holds the show as it is. */
  readonly saved: boolean;
  /**
   * Counts every change. A save notes the count when it begins: only if it is still the same at the
   * end, the file holds the latest state.
   */
  readonly changes: number;
  /** The show is being closed or replaced, and no cue may start. */
  readonly replacing: boolean;
}

export function getProjectNameFromPath(path: string | null): string {
  return fileNameOf(path ?? '').replace(/\.(tavl|mvane)$/i, '') || 'Untitled';
}
