/*
 * Each cue type that has a button gets one when this is bound: control types go into the menu, the
 * others into the panel. Afterwards all of them are looked up in the page, so both renders must
 * come before that lookup. A change of mode then alters only their title and disabled mark.
 */
import { html, nothing, render } from 'lit-html';
import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';
import { ALL_CUE_TYPES, CONTROL_TYPES, CUE_TYPES, type CueType } from '../../show-model';

/** The buttons that add cues, and the one that opens the menu. */
const BUTTONS = '.cue-tools button, #controlCueMenu button';

/** Draws the buttons that add cues; those for control cues stand in a menu of their own. */
export function bindCueTools({ show, workspaceWindow }: Needs<'show' | 'workspaceWindow'>): void {
  const draw = (type: CueType) => {
    const { button, takes } = CUE_TYPES[type];
    if (!button) return nothing;
    const [id, sign] = button;
    const isInMenu = takes === 'target';
    const name = `${type} Cue`;
    const add = () => {
      // Asked at each press, since a button marked by `ariaDisabled` can still be clicked.
      if (workspaceWindow.canEditWorkspace()) show.addCue(type);
    };
    return html`<button
      id=${id}
      type="button"
      role=${isInMenu ? 'menuitem' : nothing}
      title=${isInMenu ? nothing : name}
      @click=${add}
    >
      <span class="glyph" aria-hidden="true">${sign}</span>
      <span>${isInMenu ? name : type}</span>
    </button>`;
  };
  const ofPanel = ALL_CUE_TYPES.filter((type) => !CONTROL_TYPES.includes(type));
  const menuButton = findElement('controlCueBtn');
  const panel = menuButton.parentElement as HTMLElement;
  // Without `renderBefore` the buttons would land behind the one that opens the menu.
  render(ofPanel.map(draw), panel, { renderBefore: menuButton });
  render(CONTROL_TYPES.map(draw), findElement('controlCueMenu'));

  const buttons = document.querySelectorAll<HTMLElement>(BUTTONS);
  // Kept as drawn, because the hint overwrites them; a menu item has none and gets '' back.
  const titles = [...buttons].map(({ title }) => title);
  workspaceWindow.onModeChange(() => {
    const canEdit = workspaceWindow.canEditWorkspace();
    for (const [i, button] of buttons.entries()) {
      button.ariaDisabled = canEdit ? null : 'true';
      button.title = canEdit ? (titles[i] ?? '') : 'Available in Edit Mode';
    }
  });
}
