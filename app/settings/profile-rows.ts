import { html, nothing } from 'lit-html';
import { removeButton } from '../page/remove-button';

/** One profile in the list beside its editor. */
export interface ProfileRow {
  id: string;
  name: string;
  isShown: boolean;
  /** How the profile fares, where that is known: a dot in the colour of the signal. */
  state?: 'ready' | 'wait' | 'problem' | 'off';
  select(): void;
  /** Missing for a profile that has to stay. */
  remove?(): void;
  removeHint?: string;
  /** On a double click; missing where the name is changed in the editor alone. */
  rename?(): void;
  /** Stands in place of the name while that is being changed. */
  nameField?: unknown;
}

export function drawProfileRows(rows: readonly ProfileRow[]) {
  return html`<div class="profiles">
    ${rows.map(
      ({
        id,
        name,
        isShown,
        state,
        select,
        remove,
        removeHint = 'Delete profile',
        rename,
        nameField,
      }) => html`<div
        class="list-row"
        data-profile=${id}
      >
        ${
          nameField ??
          html`<button
            type="button"
            class="entry"
            aria-current=${isShown}
            @click=${select}
            @dblclick=${rename}
          >${state ? html`<span class="dot dot-${state}" aria-hidden="true"></span>` : nothing}<span
              data-i18n-ignore
              title=${name}
            >${name}</span></button>`
        }
        ${rows.length > 1 ? removeButton(removeHint, remove) : nothing}
      </div>`,
    )}
  </div>`;
}
