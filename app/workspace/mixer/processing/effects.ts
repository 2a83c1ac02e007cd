import { html, render, type TemplateResult } from 'lit-html';
import {
  createEq,
  isEq,
  normalizeCueProcessorEffects,
  type ProcessorEffect,
} from '../../../morvane-core/sound/processor-effects';
import { findElement } from '../../../page/find-element';
import { oncePerFrame } from '../../../page/once-per-frame';
import { removeButton } from '../../../page/remove-button';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import type { PlayerGraphs } from '../outputs/player-graphs';
import { askForEq } from './add-effect';
import { createEqEditor, type EqNeeds } from './eq-editor';

/** Fills the Processing tab: the effects of the shown cue, and the editor of the chosen one. */
export function bindProcessingTab(
  services: EqNeeds & Needs<'inspector'>,
  graphs: PlayerGraphs,
): void {
  const { clock, show, inspector, editInProgress } = services;
  const host = findElement('tab-processing');
  const editor = createEqEditor(services, graphs);
  let chosen: string | null = null;
  let shown: Cue | null = null;

  function store(cue: Cue, undo: string, chain: readonly ProcessorEffect[]): void {
    const effects = normalizeCueProcessorEffects(cue);
    if (!effects) return;
    show.edit({ undo }, (write) =>
      write.cue(cue, { processorEffects: { ...effects, chain: [...chain] } }),
    );
    draw();
  }

  async function add(cue: Cue | undefined): Promise<void> {
    if (!cue || !(await askForEq(cue)) || !show.homeOf(cue)) return;
    const effects = normalizeCueProcessorEffects(cue);
    if (!effects || effects.chain.some(isEq)) return;
    const random = Math.random().toString(36).slice(2, 7);
    const eq = createEq(`fx_${clock.date().getTime()}_${random}`);
    chosen = eq.id;
    store(cue, 'Add cue EQ', [...effects.chain, eq]);
  }

  function drawEffect(cue: Cue, chain: readonly ProcessorEffect[], at: number): TemplateResult {
    const effect = chain[at] as ProcessorEffect;
    const choose = () => {
      chosen = effect.id;
      draw();
    };
    const remove = () =>
      store(
        cue,
        'Remove cue effect',
        chain.filter((one) => one !== effect),
      );
    return html`<li class="list-row">
      <button type="button" class="entry" aria-current=${effect.id === chosen} @click=${choose}>
        <span data-i18n-ignore>${isEq(effect) ? 'EQ' : effect.type}</span>
        <span>${effect.enabled ? '✓' : '—'}</span>
      </button>
      ${removeButton('Remove effect', remove)}
    </li>`;
  }

  function draw(): void {
    const [cue] = editInProgress.cues;
    const isShown = inspector.shownTab() === 'processing';
    const chain = (isShown && cue && normalizeCueProcessorEffects(cue)?.chain) || [];
    if (cue !== shown || !chain.some(({ id }) => id === chosen)) chosen = chain[0]?.id ?? null;
    shown = cue ?? null;
    const effect = chain.find(({ id }) => id === chosen);
    const eq = effect && isEq(effect) ? effect.id : null;
    if (cue) editor.show(cue, eq);
    if (!isShown) return;
    render(
      html`<div class="processing-tab">
        <section>
          <header class="section-head">
            <h2>Effects</h2>
            <button type="button" @click=${() => add(cue)}>+ Add Effect</button>
          </header>
          ${
            cue && chain.length > 0
              ? html`<ul>${chain.map((_, at) => drawEffect(cue, chain, at))}</ul>`
              : html`<p>No effects added yet.</p>`
          }
        </section>
        ${eq ? editor.element : drawHint(cue, chain)}
      </div>`,
      host,
    );
    if (eq) editor.draw();
  }

  const drawSoon = oncePerFrame(clock, draw);
  show.onChange((changes) => {
    if (changes.some((change) => change.what === 'cue' && change.cue === shown)) drawSoon();
  });
  editInProgress.onChange(drawSoon);
  inspector.onTabShown(drawSoon);
  drawSoon();
}

function drawHint(cue: Cue | undefined, chain: readonly unknown[]): TemplateResult {
  if (cue?.type !== 'Audio') {
    return html`<div class="processing-hint">
      <b>No Audio Cue Selected</b>
      <p>Select an Audio cue to edit per-cue processing.</p>
    </div>`;
  }
  if (chain.length > 0) return html`<div class="processing-hint"></div>`;
  return html`<div class="processing-hint">
    <b>No Effect Selected</b>
    <p>Use + Add Effect to build this Audio cue’s processing chain.</p>
  </div>`;
}
