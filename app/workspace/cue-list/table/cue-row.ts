import { html, nothing, render } from 'lit-html';
import type { RowView } from './row-view';

const INDENT_PX = 18;
const RENAME = 'Double-click to rename';

/** Writes into the row's element what differs from before. */
export function drawCueRow(row: HTMLElement, view: RowView): void {
  const { classList, style } = row;
  classList.toggle('selected', view.selected === 'selected');
  classList.toggle('cue-selected', view.selected === 'cue-selected');
  classList.toggle('disabled-cue-row', view.isDisabled);
  classList.toggle('section-cue-row', view.isSection);
  classList.toggle('failed-cue-row', view.transportClass.includes('cue-state-error'));
  style.setProperty('--cue-row-color', view.color);
  style.setProperty('--cue-indent-width', `${view.depth * INDENT_PX}px`);
  row.title = view.isDisabled ? 'Disabled cue - skipped during playback' : '';
  render(cells(view), row);
}

// Texts are written as properties, not as child nodes: the countdown and the operator's typing take
// the place of some of them.
const cells = (view: RowView) => html`<span class="cue-status">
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
    <span class="cue-name-text" title=${RENAME} .textContent=${view.name}></span>
  </span>
  <span .textContent=${view.target}></span>
  <span class="cue-time cue-delay-in-cell" .textContent=${view.delayIn}></span>
  <span class="cue-time" .textContent=${view.duration}></span>
  <span class="cue-time" .textContent=${view.delayOut}></span>
  <span class="follow-cell" title=${view.followTitle} .textContent=${view.follow}></span>`;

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
