import type { Needs } from '../services';
import type { Cue } from '../show-model';

/** How the fields and faders of the Mixer and Processing tabs write into the shown cue. */

export interface Editing extends Needs<'editInProgress'> {
  /** Draws the tab at once: what was typed but can't be read gives way to the value that holds. */
  redraw(): void;
}

/** A field in which a text is typed. */
export interface TextEntry {
  /** Shows a text, unless another is being typed. */
  show(text: string): void;
}

/**
 * `store` gets what was typed when the field is left, or the show saved; it belongs to the cue that
 * was shown when the typing began. Escape brings back what stood there.
 */
export function bindTextEntry(
  { editInProgress, redraw }: Editing,
  field: HTMLInputElement,
  store: (text: string, cue: Cue) => void,
): TextEntry {
  let shown = field.value;
  let end: (() => void) | null = null;

  function storeTyped(): void {
    const [cue] = editInProgress.cues;
    if (field.value === shown || !cue) return;
    shown = field.value;
    store(shown, cue);
  }

  function begin(): void {
    end ??= editInProgress.begin(storeTyped);
  }

  function finish(): void {
    if (!end) return;
    storeTyped();
    const ended = end;
    end = null;
    ended();
    redraw();
  }

  field.addEventListener('beforeinput', begin);
  // The arrows of a number change it without a text, and each press counts.
  field.addEventListener('input', begin);
  field.addEventListener('change', () => {
    if (!end) return;
    storeTyped();
    redraw();
  });
  field.addEventListener('keydown', (event) => {
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    if (event.key === 'Escape') field.value = shown;
    // Out of the field, the next key is a shortcut again.
    field.blur();
  });
  field.addEventListener('focusout', finish);
  return {
    show(text) {
      if (end || field.value === text) return;
      field.value = text;
      shown = text;
    },
  };
}

/** A fader: each step of a drag is stored at once, in the cue at which it began. */
export function bindFader(
  { editInProgress, redraw }: Editing,
  fader: HTMLInputElement,
  store: (value: number, cue: Cue) => void,
): void {
  /** The cue at which the drag began that is under way. */
  let dragged: Cue | undefined;

  fader.addEventListener('pointerdown', (event) => {
    if (event.button !== 0) return;
    // Each step of a drag is stored at once, so there is nothing left to store.
    const end = editInProgress.begin(() => {});
    [dragged] = editInProgress.cues;
    const letGo = new AbortController();
    const finish = () => {
      letGo.abort();
      dragged = undefined;
      end();
    };
    // A window that loses the focus is no end: the fader goes on following the pointer.
    for (const type of ['pointerup', 'pointercancel']) {
      window.addEventListener(type, finish, { signal: letGo.signal });
    }
  });
  fader.addEventListener('input', () => {
    const [cue] = editInProgress.cues;
    const isGone = dragged !== undefined && dragged !== cue;
    if (cue && !isGone) store(fader.valueAsNumber, cue);
    else redraw();
  });
}
