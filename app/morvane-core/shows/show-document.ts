import { parseJson } from '../parse-json';
import { isRecord } from '../settings/stored-values';

/** What counts as a show, whoever reads one. */

/**
 * The program's own shows nest their records about 15 deep. Much deeper ones can be read, but not
 * written again.
 */
const DEEPEST = 100;

/** Reads the text of a show file of any version. Throws for what is no show. */
export function parseShow(text: string): unknown {
  const document = parseJson(text);
  if (isDeeperThan(DEEPEST, document)) {
    throw new Error(`The file holds records that are nested more than ${DEEPEST} deep.`);
  }
  // A file without cues may be anything: were it opened as an empty show, the next save would
  // destroy it.
  if (!getStoredLists(document).some(({ cues }) => isCueList(cues))) {
    throw new Error('The file holds no list of cues.');
  }
  return document;
}

/** The cue lists of a show; one for all of its cues when it comes from a time without lists. */
export function getStoredLists(
  document: unknown,
): readonly { readonly [field: string]: unknown }[] {
  const stored = isRecord(document) && Array.isArray(document.cuelists) ? document.cuelists : [];
  const [first = { id: 'cl_1' }, ...others] = stored.filter(isRecord);
  // The first list's cues stand in the show a second time, where they stood without lists.
  const cues = Array.isArray(first.cues) ? first.cues : extractCuesFromShowObject(document);
  return [{ ...first, cues }, ...others];
}

/** The cues of a show that stored them without lists; null when it stored none at all. */
export function extractCuesFromShowObject(document: unknown): readonly unknown[] | null {
  if (Array.isArray(document)) return document;
  if (!isRecord(document)) return null;
  const places = [document, document.show, document.data, document.project];
  for (const place of places) {
    if (isRecord(place) && Array.isArray(place.cues)) return place.cues;
  }
  return null;
}

function isCueList(cues: unknown): boolean {
  return Array.isArray(cues) && (cues.length === 0 || cues.some(isRecord));
}

function isDeeperThan(levels: number, value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  if (levels === 0) return true;
  for (const name in value) {
    if (isDeeperThan(levels - 1, value[name as keyof typeof value])) return true;
  }
  return false;
}
