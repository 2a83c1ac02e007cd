import { fileNameOf } from '../../morvane-core/file-address';
import { countText } from '../count-text';
import type { Needs } from '../services';

/**
 * What the log says of files that are worked at, which may be hundreds: a line for one of them, and
 * a single one for many.
 */
export interface FileLines {
  /** `error` says what went wrong with the file. */
  add(path: string, error?: string): void;
  /** To be called when no file is worked at. Writes what has come, unless more comes soon. */
  write(): void;
}

/** Who looks for files that went with a stick finds a hundred at a time. */
const SOON_MS = 3000;

/** `title` says what happened to the files. */
export function createFileLines(services: Needs<'clock' | 'log'>, title: string): FileLines {
  /** The error of each file, if any. */
  const files = new Map<string, string | undefined>();
  let endWait = () => {};

  function writeNow(): void {
    const [first] = files;
    if (!first) return;
    const [path, error] = first;
    const more = files.size - 1;
    const name = more > 0 ? countText(files.size, 'file') : fileNameOf(path);
    const withError = `${path}: ${error}${more > 0 ? ` (and ${more} more)` : ''}`;
    services.log(`${title}: ${error ? withError : name}`);
    files.clear();
  }

  return {
    add(path, error) {
      endWait();
      files.set(path, error);
    },
    write() {
      endWait();
      endWait = services.clock.after(SOON_MS, writeNow);
    },
  };
}
