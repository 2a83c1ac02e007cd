import type { AnyRecord } from '../../bridge/request';
import { isRecord, recordOf } from './stored-values';

/** Has the records of `T`; what stands in their other fields is still to be checked. */
export type Unchecked<T> = AnyRecord & {
  [Key in keyof T]: T[Key] extends readonly unknown[]
    ? unknown
    : T[Key] extends object
      ? Unchecked<T[Key]>
      : unknown;
};

/** Lays `incoming` over `base`: records key by key, lists whole. Changes neither. */
export function mergeSettings<T extends object>(base: T, incoming: unknown): Unchecked<T> {
  const merged = new Map<string, unknown>(Object.entries(base));
  for (const [key, value] of Object.entries(recordOf(incoming))) {
    const under = merged.get(key);
    if (value !== undefined) merged.set(key, isRecord(under) ? mergeSettings(under, value) : value);
  }
  return Object.fromEntries(merged) as Unchecked<T>;
}
