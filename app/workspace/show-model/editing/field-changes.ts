import { isRecord } from '../../../morvane-core/settings/stored-values';
import type { Cue, CueFields } from '../cue/cue';
import { atLengthOf } from '../cue/points-length';

/** What a step changed in the fields of cues. */
export type FieldChanges = ReadonlyMap<Cue, ReadonlyMap<string, FieldChange>>;

interface FieldChange {
  before: unknown;
  after: unknown;
}

/** What is learnt of a cue's file. It goes back with the file, also when it was learnt long after. */
const OF_FILE = ['duration', 'durationSeconds', 'endTime', 'mvmedia'] as const;
const LEARNT_LATER = Symbol('learnt later');

/** The changes of cues whose fields were like this before. A cue without changes is left out. */
export function changesSince(before: ReadonlyMap<Cue, CueFields>): FieldChanges {
  const changes = new Map<Cue, ReadonlyMap<string, FieldChange>>();
  for (const [cue, fields] of before) {
    const changed = new Map<string, FieldChange>();
    for (const [name, value] of Object.entries(fields)) {
      const after = cue[name as keyof Cue];
      if (!isSame(value, after)) changed.set(name, { before: value, after });
    }
    if (changed.has('file')) {
      for (const name of OF_FILE) {
        const value = name in fields ? fields[name] : cue[name];
        changed.set(name, { before: value, after: LEARNT_LATER });
      }
    }
    if (changed.size > 0) changes.set(cue, changed);
  }
  return changes;
}

/** The changes of two steps as those of one. */
export function joinChanges(first: FieldChanges, second: FieldChanges): FieldChanges {
  const joined = new Map(first);
  for (const [cue, changes] of second) {
    const all = new Map(first.get(cue));
    for (const [name, { before, after }] of changes) {
      const change = { before: all.has(name) ? all.get(name)?.before : before, after };
      if (isSame(change.before, after)) all.delete(name);
      else all.set(name, change);
    }
    if (all.size > 0) joined.set(cue, all);
    else joined.delete(cue);
  }
  return joined;
}

/**
 * Whether two values say the same: an edit writes whole records anew, also for one value in them.
 */
function isSame(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (!isPlain(one) || !isPlain(other) || Array.isArray(one) !== Array.isArray(other)) return false;
  const names = Object.keys({ ...one, ...other });
  return names.every((name) => isSame(one[name], other[name]));
}

/** Whether the value is a record or a list, and not a file that was dropped. */
function isPlain(value: unknown): value is Record<string, unknown> {
  const kind = typeof value === 'object' && value !== null && Object.getPrototypeOf(value);
  return kind === Object.prototype || kind === Array.prototype;
}

/** The fields that take the changes back. What else the cues hold by now stays. */
export function takeBackFields(changes: FieldChanges): ReadonlyMap<Cue, CueFields> {
  const nowOf = (cue: Cue, name: string, { after }: FieldChange) =>
    atLengthOf(cue[name as keyof Cue], after);
  const fieldsOf = (cue: Cue, fields: ReadonlyMap<string, FieldChange>): CueFields =>
    Object.fromEntries(
      [...fields].map(([name, change]) => [name, takeBack(nowOf(cue, name, change), change)]),
    );
  return new Map([...changes].map(([cue, fields]) => [cue, fieldsOf(cue, fields)]));
}

/**
 * The value without the change. Of a record only what was changed goes back: the strip that is
 * selected in the mixer stands beside the levels there, and stays.
 */
function takeBack(now: unknown, { before, after }: FieldChange): unknown {
  const old = before ?? {};
  if (Object.is(now, after) || !isRecord(now) || !isRecord(after) || !isRecord(old)) return before;
  const changed = Object.keys({ ...old, ...after }).filter(
    (name) => !Object.is(old[name], after[name]),
  );
  const restored = changed.map((name) => [
    name,
    takeBack(now[name], { before: old[name], after: after[name] }),
  ]);
  const rest = { ...now, ...Object.fromEntries(restored) };
  const isEmpty = Object.values(rest).every((value) => value === undefined);
  return before === undefined && isEmpty ? undefined : rest;
}
