/** What a new profile is called, so that people and programs can tell it from the others. */

type Numbered = (text: string, number: number) => string;

/** The name, or the name with the lowest number from 2 on that makes it unlike the others. */
export function freeName(
  name: string,
  others: readonly { name: string }[],
  numbered: Numbered,
): string {
  const names = others.map((other) => other.name);
  return firstFree(name, names, numbered);
}

/** An id like "midi-1798313400000" that no profile has. */
export function freeId(prefix: string, profiles: readonly { id: string }[], now: Date): string {
  const ids = profiles.map(({ id }) => id);
  return firstFree(`${prefix}-${now.getTime()}`, ids, (id, number) => `${id}-${number}`);
}

/** Texts that differ in letter case or in the space around them count as the same. */
function firstFree(text: string, taken: readonly string[], numbered: Numbered): string {
  const known = new Set(taken.map((one) => one.trim().toLowerCase()));
  let free = text;
  for (let number = 2; known.has(free.toLowerCase()); number += 1) free = numbered(text, number);
  return free;
}
