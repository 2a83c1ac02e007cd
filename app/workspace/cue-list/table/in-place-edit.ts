import type { Needs } from '../../services';
import { type Cue, isGroupCue, withNumber } from '../../show-model';

/** Lets the operator write a cue's number or name where it stands. */
export interface InPlaceEdit {
  begin(cue: Cue, field: Field, place: HTMLElement): void;
  isOpen(): boolean;
  /**
   * The texts that the table goes on drawing for a cue that is being edited. They stay the same, so
   * that the table leaves alone what is being written.
   */
  heldFields(cue: Cue): { [Name in Field]?: string };
  /** Ends the edit of a cue that isn't shown any more, and stores nothing. */
  drop(cue: Cue): void;
}

export type Field = 'number' | 'name';

interface Edit {
  cue: Cue;
  field: Field;
  place: HTMLElement;
  drawn: string;
  /** Ends the claim on the cue in `editInProgress`. */
  leave(): void;
}

/** `redraw` is called for a cue whose row isn't left alone any more. */
export function createInPlaceEdit(
  { show, editInProgress }: Needs<'show' | 'editInProgress'>,
  redraw: (cue: Cue) => void,
): InPlaceEdit {
  let edit: Edit | null = null;

  function end({ stores }: { stores: boolean }): void {
    if (!edit) return;
    const { cue, place, drawn, leave } = edit;
    if (stores) store(edit);
    // Forgotten first: the place loses the focus below, which would end the edit once more.
    edit = null;
    leave();
    // A caret that is left behind makes the browser search all rows before each frame.
    const selection = getSelection();
    if (place.contains(selection?.anchorNode ?? null)) selection?.removeAllRanges();
    place.textContent = drawn;
    place.scrollLeft = 0;
    place.contentEditable = 'inherit';
    place.classList.remove('editing');
    rowOf(place)?.setAttribute('draggable', 'true');
    place.blur();
    redraw(cue);
  }

  /** Stores what was written. A save calls this while the edit goes on. */
  function store({ cue, field, place }: Edit): void {
    const typed = place.textContent.replace(/[\r\n\t]+/g, ' ');
    const text = field === 'name' ? typed.trim() : typed;
    if (text === '' || text === cue[field] || !show.homeOf(cue)) return;
    const name = isGroupCue(cue) ? 'Rename group' : 'Rename cue';
    const undo = field === 'name' ? name : 'Rename cue number';
    const fields = field === 'name' ? { name: text } : withNumber(cue, text);
    show.edit({ undo }, (write) => write.cue(cue, fields));
  }

  function press(event: KeyboardEvent): void {
    if (event.isComposing) return;
    if (event.key === 'Enter') end({ stores: true });
    else if (event.key === 'Escape' && edit?.field === 'name') end({ stores: false });
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  return {
    begin(cue, field, place) {
      if (edit?.place === place) return;
      end({ stores: true });
      const begun: Edit = { cue, field, place, drawn: place.textContent, leave: () => {} };
      begun.leave = editInProgress.begin(() => store(begun));
      edit = begun;
      place.textContent = cue[field];
      place.contentEditable = 'plaintext-only';
      place.spellcheck = false;
      place.classList.add('editing');
      // While a text is edited, a drag selects letters and doesn't move the row.
      rowOf(place)?.setAttribute('draggable', 'false');
      place.onkeydown = press;
      place.onblur = () => end({ stores: true });
      place.focus();
      getSelection()?.selectAllChildren(place);
    },
    isOpen: () => edit !== null,
    heldFields: (cue) => (edit?.cue === cue ? { [edit.field]: edit.drawn } : {}),
    drop(cue) {
      if (edit?.cue === cue) end({ stores: false });
    },
  };
}

function rowOf(place: HTMLElement): HTMLElement | null {
  return place.closest<HTMLElement>('.cue-row');
}
