import { html, render } from 'lit-html';
import type { Needs } from '../../services';

/** The few edits that fill a list, until the cue tools and menus are there. */
export function showEditButtons({ show }: Needs<'show'>, place: HTMLElement): void {
  const edits: Record<string, () => unknown> = {
    Group: () => show.addCue('Group'),
    Hold: () => show.addCue('Hold'),
    Delete: () => show.deleteSelectedCue(),
    Undo: () => show.undoCueEdit(),
    Redo: () => show.redoCueEdit(),
  };
  const buttons = Object.entries(edits).map(
    ([label, run]) => html`<button type="button" @click=${run}>${label}</button>`,
  );
  render(buttons, place);
}
