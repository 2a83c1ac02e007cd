import type { Channel, Handlers } from './operations';

type All<Areas extends readonly object[]> = {
  [I in keyof Areas]: (area: Areas[I]) => void;
}[number] extends (area: infer Joined) => void
  ? Joined
  : never;

/** Puts the areas' handlers together. Throws when two areas answer the same channel. */
export function joinHandlers<const Areas extends readonly Partial<Handlers>[]>(
  ...areas: Areas
): All<Areas> {
  const channels = areas.flatMap((area) => Object.keys(area));
  const twice = channels.find((channel, i) => channels.indexOf(channel) !== i);
  if (twice) throw new Error(`Two areas answer ${twice}.`);
  return Object.assign({}, ...areas);
}

type Family = Record<string, { channel: Channel }>;

/** The handlers of a family of requests, by the names that pages have for them. */
export type Answers<Of extends Family> = { [Name in keyof Of]: Handlers[Of[Name]['channel']] };

export function answerByName<Of extends Family>(
  family: Of,
  answers: Answers<Of>,
): Pick<Handlers, Of[keyof Of]['channel']> {
  const handlers = Object.entries(family).map(([name, { channel }]) => [channel, answers[name]]);
  return Object.fromEntries(handlers);
}
