import { neverStored, type Reader } from '../../../morvane-core/settings/field-readers';
import { CUE_FIELDS, type Cue } from './cue';
import { isGroupCue } from './cue-types';

/**
 * What is stored of cues. Writing out a big list takes several frames, so each cue's text is kept
 * until an edit touches the cue.
 */
const texts = new WeakMap<Cue, string[]>();

/** The cue has changed, so its text has to be made anew. Only `edit` calls this. */
export function forgetStoredText(cue: Cue): void {
  texts.delete(cue);
}

const NEVER_STORED = Object.entries<Reader<unknown>>(CUE_FIELDS)
  .filter(([, read]) => read === neverStored)
  .map(([field]) => field);

/**
 * The cue without what belongs to this run of the application. Its inner records are the cue's own:
 * nobody writes into them.
 */
export function serializeCueForStorage(cue: Cue): Cue {
  const stored = { ...cue };
  for (const field of NEVER_STORED) if (field in stored) Reflect.deleteProperty(stored, field);
  return stored;
}

/**
 * The rows of a list as shows hold them, in JSON, indented as at this depth of a show file. In parts,
 * one for each cue: to put a big list together takes several frames.
 */
export function storedCuesParts(cues: readonly Cue[], depth: number): string[] {
  if (cues.length === 0) return ['[]'];
  const linkOf = parentLinks(cues);
  const lineBreak = indent(depth);
  const rows = cues.map((cue, row) => {
    const known = texts.get(cue) ?? [];
    const text = known[depth] ?? jsonAt(depth, serializeCueForStorage(cue));
    known[depth] = text;
    texts.set(cue, known);
    const link = linkOf(cue);
    const whole = link
      ? `${text.slice(0, -lineBreak.length - 1)},${jsonAt(depth, link).slice(1)}`
      : text;
    return `${row === 0 ? '[' : ','}${lineBreak}${whole}`;
  });
  return [...rows, `${indent(depth - 1)}]`];
}

const indent = (depth: number) => `\n${'  '.repeat(depth)}`;

/** The record's JSON, indented as it would be at this depth of a whole document. */
function jsonAt(depth: number, record: object): string {
  let document: object = record;
  for (let level = 0; level < depth; level += 1) document = [document];
  const text = JSON.stringify(document, null, 2);
  return text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1);
}

/**
 * Older versions of the program find a cue's group by its number and row. Both change with the
 * list, so they are made when it is stored.
 */
function parentLinks(cues: readonly Cue[]) {
  const links = new Map<string, Pick<Cue, 'parentNumber' | 'parentIndex'>>();
  for (const [row, cue] of cues.entries()) {
    if (isGroupCue(cue)) links.set(cue.id, { parentNumber: cue.number, parentIndex: row });
  }
  return ({ parentId }: Cue) => (parentId === undefined ? undefined : links.get(parentId));
}
