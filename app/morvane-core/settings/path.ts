import type { DeepReadonly } from '../deep-readonly';
import type { SettingAt, SettingsDocument } from './document';
import { recordOf } from './stored-values';

/** The record with another value at the end of the path. The given one stays as it is. */
export function withValue<T>(record: T, [key, ...rest]: string[], value: unknown): T {
  if (key === undefined) return value as T;
  return { ...record, [key]: withValue(record[key as keyof T], rest, value) };
}

/** What stands at a dotted path of the settings. */
export function settingAt<Path extends string>(
  document: DeepReadonly<SettingsDocument>,
  path: Path,
): SettingAt<Path> {
  const step = (record: unknown, key: string) => recordOf(record)[key];
  return path.split('.').reduce<unknown>(step, document) as SettingAt<Path>;
}
