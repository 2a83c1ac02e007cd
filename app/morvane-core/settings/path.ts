import { recordOf } from './stored-values';

/** What stands at a dotted path of a record, like "audio.masterDb". */
export function settingAt(record: object, path: string): unknown {
  return path.split('.').reduce<unknown>((inner, key) => recordOf(inner)[key], record);
}

/** The record with another value at the end of the path. The given one stays as it is. */
export function withValue<T>(record: T, [key, ...rest]: string[], value: unknown): T {
  if (key === undefined) return value as T;
  return { ...record, [key]: withValue(record[key as keyof T], rest, value) };
}
