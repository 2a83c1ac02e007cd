import {
  type Cue,
  type CueFields,
  type CueType,
  isNonPlayableCue,
  isOneOf,
} from '../../show-model';

/** What a control shows, or what was entered there. */
export type Entry = string | boolean;

export interface Choice {
  value: string;
  text: string;
  /** Shown when it is the present choice, but can't be chosen. */
  isGone?: boolean;
}

/** A property of cues, as the inspector shows and changes it. Each is described once. */
export interface Field<Value extends Entry = Entry> {
  /** The id of the control that shows the property. */
  readonly id: IdInHtml;
  /**
   * The types of cues that have the property. "played" are all but Sections: one that is selected
   * among other cues is passed by.
   */
  readonly types: 'all' | 'played' | readonly CueType[];
  /** Whether several cues can get it at once. */
  readonly several?: true;
  /**
   * Where several cues differ, the control shows the property of the one that was selected last, in
   * place of nothing: else an entry would take away what nobody saw.
   */
  readonly showsLast?: true;
  /** Whether each letter is stored, or what was entered when the field is left. */
  readonly stored: 'typing' | 'leaving';
  show(cue: Cue): Value;
  /** What the entry changes, with all that goes with it; undefined when it can't be read. */
  enter(cue: Cue, entered: Value): CueFields | undefined;
  /** How the property is shown and entered while these are selected, where that depends on all. */
  among?(cues: readonly Cue[]): Field;
  /** What a list or a group of boxes offers for this cue. */
  choices?(cue: Cue | undefined): readonly Choice[];
  /** The row of the field is hidden while the cue has no use for it. */
  isUsed?(cue: Cue): boolean;
  /** The field can be read but not changed. */
  isLocked?(cue: Cue): boolean;
}

/** A field in which something is written or chosen. */
export function textField(field: Field<string>): Field {
  return { ...field, enter: (cue, entered) => field.enter(cue, String(entered)) };
}

/** A field that is ticked. */
export function boxField(field: Omit<Field<boolean>, 'stored'>): Field {
  return {
    ...field,
    stored: 'leaving',
    enter: (cue, entered) => field.enter(cue, entered === true),
  };
}

/** What stands in the place of a value in which the selected cues differ. */
export const BULK_MIXED_VALUE = '__morvane_multiple_values__';

export interface FieldView {
  /** Null where the cues differ. */
  value: Entry | null;
  isDisabled: boolean;
  isHidden: boolean;
  /** Why the field is empty or can't be used. */
  hint: string;
}

const NOT_FOR_ALL = 'This field is not compatible with every selected cue';

export function viewField(described: Field, selected: readonly Cue[]): FieldView {
  const cues = withoutHeadings(described, selected);
  const field = described.among?.(cues) ?? described;
  const [first] = cues;
  const isHidden = first !== undefined && !cues.every((cue) => field.isUsed?.(cue) ?? true);
  const disabled = (value: Entry | null, hint = '') => ({
    value,
    isDisabled: true,
    isHidden,
    hint,
  });
  if (!first) return disabled('');
  const isSeveral = selected.length > 1;
  if (isSeveral && !field.several) {
    const what = field.id === 'propName' ? 'the name' : 'this field';
    return disabled(null, `Select one cue to edit ${what}`);
  }
  if (!isForAll(field, cues)) return disabled('', isSeveral ? NOT_FOR_ALL : '');
  const value = field.show(first);
  const isMixed = cues.some((cue) => field.show(cue) !== value);
  return {
    value: isMixed && !field.showsLast ? null : value,
    isDisabled: isLocked(field, cues),
    isHidden,
    hint: isMixed ? 'Multiple Values' : '',
  };
}

/**
 * What an entry changes in these cues. Undefined when one of them can't take it: then none does.
 * A cue that holds it already is left out.
 */
export function readEntry(
  described: Field,
  selected: readonly Cue[],
  entered: Entry,
): ReadonlyMap<Cue, CueFields> | undefined {
  const cues = withoutHeadings(described, selected);
  const field = described.among?.(cues) ?? described;
  if (entered === BULK_MIXED_VALUE || !isForAll(field, cues)) return undefined;
  if (selected.length > 1 && !field.several) return undefined;
  if (isLocked(field, cues)) return undefined;
  const changes = new Map<Cue, CueFields>();
  for (const cue of cues) {
    if (entered === field.show(cue)) continue;
    const fields = field.enter(cue, entered);
    if (!fields) return undefined;
    const changed = Object.entries(fields).filter(
      ([name, value]) => !isSame(cue[name as keyof CueFields], value),
    );
    if (changed.length > 0) changes.set(cue, Object.fromEntries(changed));
  }
  return changes;
}

function withoutHeadings({ types }: Field, cues: readonly Cue[]): readonly Cue[] {
  return types === 'played' ? cues.filter((cue) => !isNonPlayableCue(cue)) : cues;
}

function isForAll({ types }: Field, cues: readonly Cue[]): boolean {
  return typeof types === 'string' || cues.every((cue) => isOneOf(types, cue));
}

function isLocked(field: Field, cues: readonly Cue[]): boolean {
  return cues.some((cue) => field.isLocked?.(cue));
}

function isSame(one: unknown, other: unknown): boolean {
  return one === other || JSON.stringify(one) === JSON.stringify(other);
}
