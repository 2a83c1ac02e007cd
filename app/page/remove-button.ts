import { html, type TemplateResult } from 'lit-html';

/** Takes a row out of its list. For a row that has to stay, the button's place is left blank. */
export function removeButton(hint: string, remove: (() => void) | undefined): TemplateResult {
  if (!remove) return html`<span class="no-button"></span>`;
  const press = ({ detail: clicks }: MouseEvent) => {
    // The second click of a double click meets the row that took this one's place.
    if (clicks < 2) remove();
  };
  return html`<button type="button" title=${hint} aria-label=${hint} @click=${press}>×</button>`;
}
