import type { AnyRecord } from '../../bridge/request';
import { isRecord } from './stored-values';

/**
 * What has to be laid over `before` to make `after` of it: records key by key, lists whole.
 * Nothing when they are the same.
 */
export function changesBetween(before: object, after: object): AnyRecord | undefined {
  const old = new Map(Object.entries(before));
  const changes = Object.entries(after).flatMap(([key, value]) => {
    const was = old.get(key);
    if (isSame(was, value)) return [];
    return [[key, isRecord(was) && isRecord(value) ? changesBetween(was, value) : value]];
  });
  return changes.length > 0 ? Object.fromEntries(changes) : undefined;
}

/** As JSON would tell them apart, but in whatever order their fields stand. */
function isSame(one: unknown, other: unknown): boolean {
  if (Array.isArray(one) && Array.isArray(other)) {
    return one.length === other.length && one.every((item, at) => isSame(item, other[at]));
  }
  if (!isRecord(one) || !isRecord(other)) return Object.is(one, other);
  const keys = new Set([...Object.keys(one), ...Object.keys(other)]);
  return [...keys].every((key) => isSame(one[key], other[key]));
}
