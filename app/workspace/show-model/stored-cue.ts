import type { Cue } from './cue';
import { isGroupCue } from './cue-types';

/**
 * What is stored of cues. Writing out a big list takes several frames, so each cue's text is kept
 * until an edit touches the cue.
 */
const texts = new WeakMap<Cue, string>();

/** For `edit` alone. */
export function forgetStoredText(cue: Cue): void {
  texts.delete(cue);
}

/**
 * The cue without what belongs to this run of the application. Its inner records are the cue's own:
 * nobody writes into them.
 */
export function serializeCueForStorage(cue: Cue): Cue {
  const { fileBlob: _, fileObjectUrl: __, ...stored } = cue;
  return stored;
}

/** The rows of a list as shows hold them. */
export function getSerializableCues(cues: readonly Cue[]): Cue[] {
  const parentIndex = parentRows(cues);
  return cues.map((cue) => {
    const parent = parentIndex(cue);
    const stored = serializeCueForStorage(cue);
    return parent === undefined ? stored : { ...stored, parentIndex: parent };
  });
}

/** The same as JSON text. */
export function getStoredCuesText(cues: readonly Cue[]): string {
  const parentIndex = parentRows(cues);
  const rows = cues.map((cue) => {
    let text = texts.get(cue);
    if (!text) {
      text = JSON.stringify(serializeCueForStorage(cue));
      texts.set(cue, text);
    }
    const parent = parentIndex(cue);
    return parent === undefined ? text : `${text.slice(0, -1)},"parentIndex":${parent}}`;
  });
  return `[${rows.join(',')}]`;
}

function parentRows(cues: readonly Cue[]): (cue: Cue) => number | undefined {
  const rows = new Map<string, number>();
  for (const [row, cue] of cues.entries()) if (isGroupCue(cue)) rows.set(cue.id, row);
  return ({ parentId }) => (parentId === undefined ? undefined : rows.get(parentId));
}
