import { errorText } from '../morvane-core/error-text';
import type { Log } from './services';

/** A part of the page by its name, and what brings it to life. */
export type Part = readonly [name: string, bind: () => unknown];

/**
 * Brings these parts to life, in this order: where several listen to one key or click, the first one
 * hears it first. What fails is named in the log, and the others come to life all the same.
 */
export function bindParts(log: Log, parts: readonly Part[]): void {
  for (const [name, bind] of parts) {
    try {
      bind();
    } catch (error) {
      log(`This part of the window does not work: ${name} (${errorText(error)})`);
    }
  }
}
