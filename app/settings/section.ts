import { html } from 'lit-html';

/** A titled group of a page's controls. */
export function section(title: string, ...controls: unknown[]) {
  return html`<section class="fields">
    <h2>${title}</h2>
    ${controls}
  </section>`;
}
