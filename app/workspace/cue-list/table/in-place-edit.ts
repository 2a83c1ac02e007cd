import type { Needs } from '../../services';
import { type Cue, isGroupCue, withNumber } from '../../show-model';

/** Lets the operator write a cue's number or name where it stands. */
export interface InPlaceEdit {
  begin(cue: Cue, field: Field, place: HTMLElement): void;
  isOpen(): boolean;
  /** What the table goes on drawing meanwhile, whatever the cue says: it leaves the text alone. */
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
  /** Nothing asks for what was entered so far any more. */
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
    // Losing the focus would end it once more.
    edit = null;
    leave();
    // For a caret that is left behind, the browser searches all rows before each picture.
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

  /** Also while it goes on: a save takes what stands there by then. */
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
      // A drag inside selects letters.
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
