import { html, nothing } from 'lit-html';
import type { RowView } from './row-view';

const RENAME = 'Double-click to rename';

/** The columns of the cue table, from left to right. Their widths stand in the styles. */
export const heads = html`<span class="cue-status" title="Cue status"></span>
  <span class="cue-id">ID</span>
  <span class="cue-name">Name</span>
  <span class="cue-action">Action</span>
  <span class="cue-delay-in">Delay In</span>
  <span class="cue-duration">Duration</span>
  <span class="cue-delay-out">Delay Out</span>
  <span class="cue-follow">Follow</span>`;

/**
 * What a cue has in each column. Texts are written as properties, not as child nodes: the countdown
 * and the operator's typing take the place of some of them.
 */
export const cells = (view: RowView) => html`<span class="cue-status">
    <span
      class=${`cue-transport-icon ${view.transportClass}`}
      title=${view.message}
      .textContent=${view.transport}
    ></span>
    ${view.warnings ? warningSign(view) : nothing}
    ${view.scan ? scanSign(view) : nothing}
    <span class="cue-type-icon" .textContent=${view.type}></span>
  </span>
  <span class="cue-id" title="Double-click cue ID to edit">
    <span class="cue-id-text" title="Double-click to edit ID" .textContent=${view.number}></span>
  </span>
  <span class="cue-name">
    <span class="cue-indent"></span>
    ${view.fold ? expander(view) : html`<span class="cue-expander"></span>`}
    <span class="cue-name-text free-text" title=${RENAME} .textContent=${view.name}></span>
  </span>
  <span class="cue-action free-text" .textContent=${view.target}></span>
  <span class="cue-delay-in" .textContent=${view.delayIn}></span>
  <span class="cue-duration" .textContent=${view.duration}></span>
  <span class="cue-delay-out" .textContent=${view.delayOut}></span>
  <span class="cue-follow" title=${view.followTitle} .textContent=${view.follow}></span>`;

/** A name that doesn't fit has its whole text as tooltip. */
export function explainName(name: HTMLElement): void {
  name.title = name.scrollWidth > name.clientWidth ? (name.textContent ?? '') : RENAME;
}

const warningSign = (view: RowView) => html`<button
  type="button"
  class="cue-health-icon"
  tabindex=${tabIndex(view)}
  title=${view.warnings}
  aria-label=${view.warnings}
>⚠</button>`;

const scanSign = ({ scan }: RowView) =>
  html`<span class="cue-waveform-icon" title=${scan}>${scan.endsWith('%') ? '◔' : '◌'}</span>`;

const expander = (view: RowView) => html`<button
  type="button"
  class="cue-expander"
  tabindex=${tabIndex(view)}
  title=${view.fold === 'folded' ? 'Expand group' : 'Collapse group'}
>${view.fold === 'folded' ? '▸' : '▾'}</button>`;

/** Of thousands of rows, Tab stops at the current one alone. */
function tabIndex({ selected }: RowView): number {
  return selected === 'selected' ? 0 : -1;
}
