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
  const linkOf = parentLinks(cues);
  return cues.map((cue) => ({ ...serializeCueForStorage(cue), ...linkOf(cue) }));
}

/** The same as JSON text. */
export function getStoredCuesText(cues: readonly Cue[]): string {
  const linkOf = parentLinks(cues);
  const rows = cues.map((cue) => {
    let text = texts.get(cue);
    if (!text) {
      text = JSON.stringify(serializeCueForStorage(cue));
      texts.set(cue, text);
    }
    const link = linkOf(cue);
    return link ? `${text.slice(0, -1)},${JSON.stringify(link).slice(1)}` : text;
  });
  return `[${rows.join(',')}]`;
}

/** Older readers look for a cue's group by its number and row, too, which change with the list. */
function parentLinks(cues: readonly Cue[]) {
  const links = new Map<string, Pick<Cue, 'parentNumber' | 'parentIndex'>>();
  for (const [row, cue] of cues.entries()) {
    if (isGroupCue(cue)) links.set(cue.id, { parentNumber: cue.number, parentIndex: row });
  }
  return ({ parentId }: Cue) => (parentId === undefined ? undefined : links.get(parentId));
}
