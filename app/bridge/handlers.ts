import type { Handlers } from './operations';

type All<Areas extends readonly object[]> = {
  [I in keyof Areas]: (area: Areas[I]) => void;
}[number] extends (area: infer Joined) => void
  ? Joined
  : never;

/** Puts the areas' handlers together. Throws when two areas answer the same request. */
export function joinHandlers<const Areas extends readonly Partial<Handlers>[]>(
  ...areas: Areas
): All<Areas> {
  const names = areas.flatMap((area) => Object.keys(area));
  const twice = names.find((name, i) => names.indexOf(name) !== i);
  if (twice) throw new Error(`Two areas answer ${twice}.`);
  return Object.assign({}, ...areas);
}
