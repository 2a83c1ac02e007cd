import { html, render } from 'lit-html';
import type { Needs } from '../../services';

/** The edits that the menus will offer. */
export function showEditButtons({ show }: Needs<'show'>, place: HTMLElement): void {
  const edits: Record<string, () => unknown> = {
    Delete: () => show.deleteSelectedCue(),
    Undo: () => show.undoCueEdit(),
    Redo: () => show.redoCueEdit(),
  };
  const buttons = Object.entries(edits).map(
    ([label, run]) => html`<button type="button" @click=${run}>${label}</button>`,
  );
  render(buttons, place);
}
