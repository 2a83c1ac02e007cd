import { isRecord } from '../../../morvane-core/settings/stored-values';
import type { Cue, CueFields } from '../cue/cue';

/** What a step changed in the fields of cues. */
export type FieldChanges = ReadonlyMap<Cue, ReadonlyMap<string, FieldChange>>;

interface FieldChange {
  before: unknown;
  after: unknown;
}

/** The changes of cues whose fields were like this before. */
export function changesSince(before: ReadonlyMap<Cue, CueFields>): FieldChanges {
  const changeOf = (cue: Cue, [name, value]: [string, unknown]) =>
    [name, { before: value, after: cue[name as keyof Cue] }] as const;
  return new Map(
    [...before].map(([cue, fields]) => [
      cue,
      new Map(Object.entries(fields).map((field) => changeOf(cue, field))),
    ]),
  );
}

/** The changes of two steps as those of one. */
export function joinChanges(first: FieldChanges, second: FieldChanges): FieldChanges {
  const joined = new Map(first);
  for (const [cue, changes] of second) {
    const all = new Map(first.get(cue));
    for (const [name, { before, after }] of changes) {
      const change = { before: all.has(name) ? all.get(name)?.before : before, after };
      if (Object.is(change.before, after)) all.delete(name);
      else all.set(name, change);
    }
    if (all.size > 0) joined.set(cue, all);
    else joined.delete(cue);
  }
  return joined;
}

/** The fields that take the changes back. What else the cues hold by now stays. */
export function takeBackFields(changes: FieldChanges): ReadonlyMap<Cue, CueFields> {
  const fieldsOf = (cue: Cue, fields: ReadonlyMap<string, FieldChange>): CueFields =>
    Object.fromEntries(
      [...fields].map(([name, change]) => [name, takeBack(cue[name as keyof Cue], change)]),
    );
  return new Map([...changes].map(([cue, fields]) => [cue, fieldsOf(cue, fields)]));
}

/**
 * The value without the change. Of a record only what was changed goes back: all rules by which a
 * cue starts are one record, and the operator may have set others of them since.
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
  return { ...now, ...Object.fromEntries(restored) };
}
