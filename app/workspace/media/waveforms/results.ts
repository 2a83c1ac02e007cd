import { countText } from '../../count-text';
import type { Needs } from '../../services';

/** What the log says of waveforms: a line for one file, and a single one for many. */
export interface Results {
  ready(path: string): void;
  failed(path: string, error: string): void;
  /** Writes what has come since the last time. To be called when no waveform is worked at. */
  write(): void;
}

export function createResults(services: Needs<'log'>): Results {
  let ready: string[] = [];
  let failed: { path: string; error: string }[] = [];
  return {
    ready: (path) => void ready.push(path),
    failed: (path, error) => void failed.push({ path, error }),
    write() {
      const [first] = ready;
      if (first !== undefined) {
        const name = first.split(/[\\/]/).at(-1);
        services.log(
          `Waveform cache ready: ${ready.length > 1 ? countText(ready.length, 'file') : name}`,
        );
      }
      const [broken] = failed;
      if (broken) {
        const others = failed.length > 1 ? ` (and ${failed.length - 1} more)` : '';
        services.log(`Native waveform failed: ${broken.path}: ${broken.error}${others}`);
      }
      ready = [];
      failed = [];
    },
  };
}
