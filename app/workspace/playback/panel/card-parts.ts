import { html, type TemplateResult } from 'lit-html';
import type { Engine } from '../engine';
import type { Run } from '../run/run';

/** What the cards of all kinds of cues have. */

export function cardHead(engine: Engine, run: Run, glyph = ''): TemplateResult {
  return html`<header>
    <span class="cue-title running-cue-title" data-i18n-ignore>
      ${glyph && html`<span class="glyph">${glyph}</span>`}
      <span class="running-cue-number"></span>
      <span class="running-cue-name"></span>
    </span>
    ${createRunningCueCloseButton(engine, run)}
  </header>`;
}

/** Stops the run over its stop fade, as soon as it is pressed. */
function createRunningCueCloseButton(engine: Engine, run: Run): TemplateResult {
  function stop(event: MouseEvent): void {
    event.preventDefault();
    event.stopPropagation();
    const button = event.currentTarget as HTMLButtonElement;
    // The click of a pointer comes behind its press, which has stopped the cue or was refused.
    const isBehindPress = event.type === 'click' && event.detail > 0;
    if (button.disabled || event.button !== 0 || isBehindPress) return;
    button.disabled = true;
    engine.stopActiveCue(run, { applyStopFade: true, reason: 'running-cue-stop' });
  }
  return html`<button
    type="button"
    class="running-cue-close"
    title="Stop this cue"
    aria-label="Stop this cue"
    @mousedown=${stop}
    @click=${stop}
  >×</button>`;
}

/** Where on the element's width the pointer is, from 0 to 1. */
export function getPointerFractionOnElement(event: MouseEvent, element: Element): number {
  const { left, width } = element.getBoundingClientRect();
  return Math.min(1, Math.max(0, (event.clientX - left) / Math.max(1, width)));
}

/** Says beside the pointer where a press on the track leads. */
export function showTarget(track: HTMLElement, fraction: number, text: string): void {
  track.style.setProperty('--pointer', `${fraction * 100}%`);
  const tooltip = track.querySelector('.running-cue-tooltip');
  if (tooltip) tooltip.textContent = text;
}

/** An element of a card that has just been drawn. */
export function partOf(card: HTMLElement, name: string): HTMLElement {
  const part = card.querySelector<HTMLElement>(`.${name}`);
  if (!part) throw new Error(`The card has no ${name}.`);
  return part;
}

/** Leaves the page alone where nothing has changed. */
export function writeText(element: HTMLElement, text: string): void {
  if (element.textContent !== text) element.textContent = text;
}

export function writeFill(element: HTMLElement, percent: number): void {
  const width = `${percent.toFixed(1)}%`;
  if (element.style.width !== width) element.style.width = width;
}

export function markState({ classList }: Element, { pausedAt, phase }: Run): void {
  classList.toggle('running-paused', pausedAt !== null);
  classList.toggle('running-stopping', phase === 'stopping');
}
