import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import {
  describeControl,
  isTextControl,
  readControl,
  writeChoices,
  writeControl,
} from './controls';
import type { Entering } from './enter';
import { type Field, readEntry, viewField } from './field';

/** Draws fields and stores what the operator enters there. */
export interface FieldEditing {
  /** Shows these fields of the cues. A field that is being written in keeps its text. */
  draw(fields: readonly Field[], cues: readonly Cue[]): void;
}

export function createFieldEditing(
  { show, editInProgress }: Needs<'show' | 'editInProgress'>,
  { enter }: Entering,
  fields: readonly Field[],
  drawSoon: () => void,
): FieldEditing {
  const drawings = new Map(fields.map((field) => [field, bind(field, findElement(field.id))]));

  /** Answers what draws the field. */
  function bind(field: Field, control: HTMLElement): (cues: readonly Cue[]) => void {
    const placeholder = 'placeholder' in control ? String(control.placeholder) : '';
    const own = { title: control.title, placeholder };
    const drawText = isTextControl(control) ? bindText(field, control) : null;
    if (!drawText) bindChoice(field, control);
    return (cues) => {
      const view = viewField(field, cues);
      const row = field.isUsed && control.closest<HTMLElement>('.field');
      if (row && row.hidden !== view.isHidden) row.hidden = view.isHidden;
      describeControl(control, view, own);
      if (field.choices) writeChoices(control, field.choices(cues[0]));
      if (drawText) drawText();
      else writeControl(control, view.value);
    };
  }

  function bindText(field: Field, control: HTMLElement): () => void {
    const mark = (isWrong: boolean) => {
      control.classList.toggle('invalid', isWrong);
      control.ariaInvalid = isWrong ? 'true' : null;
    };
    return editInProgress.write(control, {
      show: (cues) => String(viewField(field, cues).value ?? ''),
      type(text, cues) {
        const changes = readEntry(field, cues, text);
        mark(!changes);
        if (!changes || field.stored !== 'typing' || cues.length > 1) return;
        enter(field, cues, text);
      },
      store: (text, cues) => enter(field, cues, text),
      left() {
        mark(false);
        drawSoon();
      },
    });
  }

  function bindChoice(field: Field, control: HTMLElement): void {
    /** All that is passed by until a colour is chosen. */
    let gesture = {};
    const store = () => {
      show.gesture(gesture, () => enter(field, editInProgress.cues, readControl(control)));
    };
    control.addEventListener('input', () => {
      if (field.stored === 'typing' && editInProgress.cues.length === 1) store();
    });
    control.addEventListener('change', () => {
      store();
      gesture = {};
      drawSoon();
    });
  }

  return {
    draw(shownFields, cues) {
      for (const field of shownFields) drawings.get(field)?.(cues);
    },
  };
}
