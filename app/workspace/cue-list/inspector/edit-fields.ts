import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';
import type { Cue, CueFields } from '../../show-model';
import {
  describeControl,
  isTextControl,
  isTickedControl,
  readControl,
  writeChoices,
  writeControl,
} from './controls';
import type { Entering } from './enter';
import { type Entry, type Field, readEntry, viewField } from './field';

/** Draws fields and stores what the operator enters there. */
export interface FieldEditing {
  /** Shows these fields of the cues. The one that is being edited keeps its text. */
  draw(fields: readonly Field[], cues: readonly Cue[]): void;
}

interface Bound {
  readonly field: Field;
  readonly control: HTMLElement;
  readonly own: { title: string; placeholder: string };
  /** What the control showed when it was drawn last. */
  shown: Entry;
}

/**
 * An edit of one field. It lasts from the first key, or the press that opens a list, until the
 * field is left.
 */
interface Edit {
  readonly bound: Bound;
  readonly cues: readonly Cue[];
  /** What the letters that are stored already have changed in the cue, as it was before. */
  readonly before: Map<Cue, CueFields>;
  end(): void;
}

export function createFieldEditing(
  services: Needs<'clock' | 'show' | 'editInProgress'>,
  entering: Entering,
  fields: readonly Field[],
  drawSoon: () => void,
): FieldEditing {
  const { enter } = entering;
  const bounds = new Map<Field, Bound>();
  let edit: Edit | null = null;

  /**
   * Begins an edit before anything is entered. Right after a GO the page draws late, and the field
   * may still show the cue that was selected before.
   */
  function touch(bound: Bound): void {
    if (edit?.bound === bound) return;
    draw(bound, services.editInProgress.cues);
    begin(bound);
  }

  /**
   * A press on a box can end the edit of a text. It is for the same cues, which are still in sight,
   * so the one edit takes the place of the other.
   */
  function begin(bound: Bound): Edit {
    const last = edit;
    if (last?.bound === bound) return last;
    const { editInProgress } = services;
    const { cues } = editInProgress;
    const end = editInProgress.begin(() => store(begun));
    const begun: Edit = { bound, cues, before: new Map(), end };
    edit = begun;
    if (last) draw(last.bound, cues);
    return begun;
  }

  /**
   * Stores what was entered. What can't be read isn't stored, and neither is what stood there
   * before.
   */
  function store({ bound, cues, before }: Edit): void {
    // Escape leads back to what was stored last, as with the fields that store no single letters.
    before.clear();
    const entered = readControl(bound.control);
    if (entered === bound.shown) return;
    if (enter(bound.field, cues, entered)) bound.shown = entered;
  }

  function finish(ended: Edit): void {
    if (edit !== ended) return;
    store(ended);
    leave(ended);
  }

  function leave(ended: Edit): void {
    if (edit !== ended) return;
    edit = null;
    ended.end();
    drawSoon();
  }

  function type(bound: Bound): void {
    const { cues, before } = begin(bound);
    const { field, control } = bound;
    const changes = readEntry(field, cues, readControl(control));
    control.classList.toggle('invalid', !changes);
    control.ariaInvalid = String(!changes);
    if (!changes || field.stored !== 'typing' || cues.length > 1) return;
    for (const [cue, fields] of changes) {
      before.set(cue, { ...presentFields(cue, fields), ...before.get(cue) });
    }
    enter(field, cues, readControl(control));
  }

  /** Ends the edit by Escape, which brings back what was there before. */
  function giveUp(ended: Edit): void {
    const { bound, before } = ended;
    // A note stays as it was written: it may be long, and Escape is the way out of it.
    const isNote = bound.control instanceof HTMLTextAreaElement;
    if (!isNote && before.size > 0) entering.store(before);
    leave(ended);
  }

  function press(bound: Bound, event: KeyboardEvent): void {
    const { control } = bound;
    if (event.isComposing) return;
    if (!isTextControl(control)) {
      // A key may open a list or a colour picker, which begins an edit. Tab, for one, only goes on
      // to the next field.
      if (!['Tab', 'Escape', 'Shift', 'Control', 'Alt', 'Meta'].includes(event.key)) touch(bound);
    } else if (event.key === 'Escape') {
      if (edit?.bound === bound) giveUp(edit);
      draw(bound, services.editInProgress.cues);
      control.blur();
    } else if (event.key === 'Enter' && control instanceof HTMLInputElement) {
      event.preventDefault();
      // The next key is a shortcut again.
      control.blur();
    }
  }

  function bind(field: Field): void {
    const control = findElement(field.id);
    const placeholder = 'placeholder' in control ? String(control.placeholder) : '';
    const own = { title: control.title, placeholder };
    const bound: Bound = { field, control, own, shown: readControl(control) };
    bounds.set(field, bound);
    if (isTextControl(control)) control.addEventListener('beforeinput', () => touch(bound));
    else {
      const pressed = isTickedControl(control) ? control.closest('label') : null;
      (pressed ?? control).addEventListener('pointerdown', () => {
        if (!control.matches(':disabled')) touch(bound);
      });
    }
    control.addEventListener('keydown', (event) => press(bound, event));
    control.addEventListener('input', () => type(bound));
    control.addEventListener('change', () => {
      // A text that was left by a press on another field is stored by now.
      const isStored = edit?.bound !== bound && readControl(control) === bound.shown;
      if (!isStored) finish(begin(bound));
    });
    control.addEventListener('focusout', () => {
      if (edit?.bound === bound) finish(edit);
    });
  }

  function draw(bound: Bound, cues: readonly Cue[]): void {
    const { field, control, own } = bound;
    const view = viewField(field, cues);
    const row = field.isUsed && control.closest<HTMLElement>('.field');
    if (row && row.hidden !== view.isHidden) row.hidden = view.isHidden;
    describeControl(control, view, own);
    if (edit?.bound === bound) return;
    if (field.choices) writeChoices(control, field.choices(cues[0]));
    writeControl(control, view.value);
    control.classList.remove('invalid');
    control.ariaInvalid = null;
    bound.shown = readControl(control);
  }

  for (const field of fields) bind(field);
  // A press on a check box that is let go elsewhere ticks nothing, so its edit ends here.
  window.addEventListener('pointerup', () => {
    const pressed = edit;
    if (!pressed || !isTickedControl(pressed.bound.control)) return;
    services.clock.after(0, () => leave(pressed));
  });
  return {
    draw(shownFields, cues) {
      if (edit && !edit.cues.some((cue) => services.show.homeOf(cue))) leave(edit);
      for (const field of shownFields) {
        const bound = bounds.get(field);
        if (bound) draw(bound, cues);
      }
    },
  };
}

/** The cue's own values of these fields. */
function presentFields(cue: Cue, fields: CueFields): CueFields {
  return Object.fromEntries(Object.keys(fields).map((name) => [name, Reflect.get(cue, name)]));
}
