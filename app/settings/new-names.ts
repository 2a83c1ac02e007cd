/** What a new profile is called, so that people and programs can tell it from the others. */

/** The name, or the name with the lowest number from 2 on that makes it unlike the others. */
export function freeName(
  name: string,
  others: readonly { name: string }[],
  numbered: (name: string, number: number) => string,
): string {
  const taken = new Set(others.map((other) => other.name.trim().toLowerCase()));
  let free = name;
  for (let number = 2; taken.has(free.toLowerCase()); number += 1) free = numbered(name, number);
  return free;
}

/** An id like "midi-1798313400000" that no profile has. */
export function freeId(prefix: string, profiles: readonly { id: string }[], now: Date): string {
  const id = `${prefix}-${now.getTime()}`;
  const others = profiles.map(({ id }) => ({ name: id }));
  return freeName(id, others, (id, number) => `${id}-${number}`);
}
