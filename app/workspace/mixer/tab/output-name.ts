import type { Cue } from '../../show-model';
import type { Editing } from '../entry';

/** The name of an output. A double click, or F2, lets the operator write another one. */
export interface OutputName {
  /** Unless another one is being written. */
  show(name: string): void;
}

export function bindOutputName(
  { editInProgress, redraw }: Editing,
  label: HTMLElement,
  rename: (name: string, cue: Cue | undefined) => void,
): OutputName {
  let shown = '';
  let end: (() => void) | null = null;

  function begin(): void {
    if (end) return;
    end = editInProgress.begin(store);
    label.contentEditable = 'plaintext-only';
    label.focus();
    getSelection()?.selectAllChildren(label);
  }

  function store(): void {
    rename(label.textContent ?? '', editInProgress.cues[0]);
  }

  function finish(): void {
    if (!end) return;
    const ended = end;
    end = null;
    label.contentEditable = 'false';
    label.scrollLeft = 0;
    ended();
    label.textContent = shown;
    redraw();
  }

  label.addEventListener('dblclick', begin);
  label.addEventListener('keydown', (event) => {
    if (event.key === 'F2') begin();
    if (!end || event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    if (event.key === 'Escape') label.textContent = shown;
    label.blur();
  });
  label.addEventListener('focusout', () => {
    if (end) store();
    finish();
  });
  return {
    show(name) {
      shown = name;
      if (end || label.textContent === name) return;
      label.textContent = name;
      // A long one is cut off.
      if (name.length > 6) label.title = name;
      else label.removeAttribute('title');
    },
  };
}
