import { choiceOf, numberOf, recordOf, sizeOf, textOf } from './stored-values';

/** What a plain setting can be: a switch, a number, a text or one of several choices. */
export interface Kind<Value> {
  /** The value until the operator sets one. */
  initial: Value;
  /** What a stored value means, whatever somebody wrote into the file. */
  read(stored: unknown): Value;
  choices?: readonly (readonly [value: Value, text: string])[];
  min?: number;
  max?: number;
}

/** One value out of several. The texts are those that the settings window shows. */
interface Choice<Value> extends Kind<Value> {
  choices: readonly (readonly [value: Value, text: string])[];
}

/** Settings, and groups of them. */
export interface Group {
  readonly [key: string]: Kind<unknown> | Group;
}

/** The record of values that a group describes. */
export type ValuesOf<Entry> =
  Entry extends Kind<infer Value>
    ? Value
    : { -readonly [Key in keyof Entry]: ValuesOf<Entry[Key]> };

export function check(initial: boolean): Kind<boolean> {
  return { initial, read: Boolean };
}

/** A switch that only a plain `false` turns off, and no damaged value. */
export const onUnlessFalse: Kind<boolean> = { initial: true, read: (stored) => stored !== false };

export function text(initial: string, longest?: number): Kind<string> {
  return { initial, read: (stored) => textOf(stored, initial, longest) };
}

export function number(initial: number, min: number, max: number): Kind<number> {
  return { initial, read: (stored) => numberOf(stored, initial, min, max), min, max };
}

/** A number where 0 means that nothing was chosen. */
export function size(initial: number, min: number, max: number): Kind<number> {
  return { initial, read: (stored) => sizeOf(stored, initial, min, max), min, max };
}

export function choice<const Value extends string>(
  initial: NoInfer<Value>,
  choices: readonly (readonly [value: Value, text: string])[],
): Choice<Value> {
  const values = choices.map(([value]) => value);
  return { initial, read: (stored) => choiceOf(stored, values, initial), choices };
}

/** Stays the same whatever is stored. */
export function always<const Value>(initial: Value): Kind<Value> {
  return { initial, read: () => initial };
}

/** What a group holds until the operator sets something. */
export function initialValues<Settings extends Group>(group: Settings): ValuesOf<Settings> {
  return mapGroup(group, (entry) => (isKind(entry) ? entry.initial : initialValues(entry)));
}

/**
 * Reads a group as it was stored. Fields that nobody knows are kept, such as those of a newer
 * version, but not in a group that is made of groups alone.
 */
export function readValues<Settings extends Group>(
  group: Settings,
  stored: unknown,
): ValuesOf<Settings> {
  const record = recordOf(stored);
  const known = mapGroup(group, (entry, key) =>
    isKind(entry) ? entry.read(record[key]) : readValues(entry, record[key]),
  );
  return Object.values(group).some(isKind) ? { ...record, ...known } : known;
}

/** The setting at a dotted path of a group, like "recovery.intervalMinutes". */
export function kindAt(group: Group, path: string): Kind<unknown> | undefined {
  const [key = '', ...rest] = path.split('.');
  const entry = group[key];
  if (!entry || isKind(entry)) return entry;
  return kindAt(entry, rest.join('.'));
}

function mapGroup<Settings extends Group>(
  group: Settings,
  valueFor: (entry: Kind<unknown> | Group, key: string) => unknown,
): ValuesOf<Settings> {
  const values = Object.entries(group).map(([key, entry]) => [key, valueFor(entry, key)]);
  return Object.fromEntries(values) as ValuesOf<Settings>;
}

function isKind(entry: Kind<unknown> | Group): entry is Kind<unknown> {
  return typeof entry.read === 'function';
}
