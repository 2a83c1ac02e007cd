import { bindText, isWriting, openText } from '../../../page/text-field';
import type { Needs } from '../../services';
import { type Cue, withNumber } from '../../show-model';

/** Lets the operator write a cue's number or name where it stands. */
export interface InPlaceEdit {
  begin(cue: Cue, field: Field, place: HTMLElement): void;
  isOpen(): boolean;
  /**
   * The texts that the table goes on drawing for a cue that is being edited. They stay the same, so
   * that the table leaves alone what is being written.
   */
  heldFields(cue: Cue): { [Name in Field]?: string };
}

export type Field = 'number' | 'name';

interface Edit {
  cue: Cue;
  field: Field;
  drawn: string;
}

/** `redraw` is called for a cue whose row isn't left alone any more. */
export function createInPlaceEdit(
  { show }: Needs<'show'>,
  redraw: (cue: Cue) => void,
): InPlaceEdit {
  let edit: Edit | null = null;

  function store({ cue, field }: Edit, typed: string): void {
    const line = typed.replace(/[\r\n\t]+/g, ' ');
    const text = field === 'name' ? line.trim() : line;
    if (text === '' || text === cue[field] || !show.homeOf(cue)) return;
    const fields = field === 'name' ? { name: text } : withNumber(cue, text);
    show.edit({ undo: field === 'name' ? 'Name' : 'ID' }, (write) => write.cue(cue, fields));
  }

  return {
    begin(cue, field, place) {
      if (isWriting(place)) return;
      const begun: Edit = { cue, field, drawn: place.textContent };
      bindText(place, {
        ignoresEscape: field === 'number',
        endsByTab: true,
        begin() {
          edit = begun;
        },
        // GO may store the text midway: what is written after that belongs to the same change.
        store: (text) => show.gesture(begun, () => store(begun, text)),
        end({ isGivenUp }) {
          if (isGivenUp) show.giveUp(begun);
          edit = null;
          place.textContent = begun.drawn;
          redraw(cue);
        },
      });
      openText(place, cue[field]);
    },
    isOpen: () => edit !== null,
    heldFields: (cue) => (edit?.cue === cue ? { [edit.field]: edit.drawn } : {}),
  };
}
