import type { AnyRecord } from '../../bridge/request';
import { isRecord } from './stored-values';

/**
 * Read the fields of stored records that may be missing. What can't be read counts as missing, too:
 * undefined. `stored-values.ts` reads those that always have a value.
 */
export type Reader<Value> = (stored: unknown) => Value | undefined;

/** What reads the fields of a record. Fields without a reader stay as they were stored. */
type FieldReaders<Fields> = { readonly [Field in keyof Fields]?: Reader<Fields[Field]> };

/** The record that a table of readers describes. Its fields may all be missing. */
export type FieldsOf<Readers extends { readonly [field: string]: Reader<unknown> }> = {
  [Field in keyof Readers]?: ReturnType<Readers[Field]>;
};

/**
 * Leaves a value as it was stored. `readerOfFields` doesn't even call it: shows have thousands of
 * cues.
 */
const keep: Reader<unknown> = (stored) => stored;

/**
 * For a field that stays as it was stored: the code that uses it knows its older forms, and
 * whatever else may stand there. Given a reader, what that can't read counts as missing.
 */
export function asStored<Value>(read: Reader<unknown> = keep): Reader<Value> {
  return read as Reader<Value>;
}

/** For a field of this run of the application alone. Older versions may have stored it. */
export const neverStored: Reader<never> = () => undefined;

export const readText: Reader<string> = (stored) => {
  if (typeof stored === 'number') return String(stored);
  return typeof stored === 'string' ? stored : undefined;
};

export const readNumber: Reader<number> = (stored) => {
  const number = typeof stored === 'string' && stored.trim() ? Number(stored) : stored;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
};

export const readFlag: Reader<boolean> = (stored) =>
  typeof stored === 'boolean' ? stored : undefined;

export const readRecord: Reader<AnyRecord> = (stored) => (isRecord(stored) ? stored : undefined);

export const readList: Reader<unknown[]> = (stored) => (Array.isArray(stored) ? stored : undefined);

/** Reads a text that is one of these choices. */
export function readerOfChoice<const Choice extends string>(
  ...choices: readonly Choice[]
): Reader<Choice> {
  return (stored) => choices.find((choice) => choice === stored);
}

/** Reads a list, without the entries that can't be read. */
export function readerOfList<Entry>(readEntry: Reader<Entry>): Reader<Entry[]> {
  return (stored) =>
    readList(stored)?.flatMap((entry) => {
      const read = readEntry(entry);
      return read === undefined ? [] : [read];
    });
}

/** Reads a record whose fields may all be missing. Fields that nobody knows are kept. */
export function readerOfFields<Fields>(readers: FieldReaders<Fields>): Reader<Partial<Fields>> {
  const known = Object.entries<Reader<unknown> | undefined>(readers).filter(
    ([, read]) => read !== keep,
  );
  return (stored) => {
    if (!isRecord(stored)) return undefined;
    const fields: AnyRecord = { ...stored };
    for (const [field, read] of known) {
      if (!read || !(field in fields)) continue;
      fields[field] = read(fields[field]);
      if (fields[field] === undefined) delete fields[field];
    }
    return fields as Partial<Fields>;
  };
}
