import { html, render } from 'lit-html';
import {
  clampEqFrequency,
  clampEqGain,
  clampEqQ,
  clampHpfFrequency,
  type EqBand,
  type EqEffect,
  isEq,
  normalizeCueProcessorEffects,
  SOUNDING_BAND,
} from '../../../morvane-core/sound/processor-effects';
import { followDrag } from '../../../page/pointer-drag';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import type { PlayerGraphs } from '../outputs/player-graphs';
import { drawEq, scaleOf } from './eq-canvas';
import { type Node, type Point, pickNode, xToFrequency, yToGain } from './eq-graph';
import { SILENT_BANDS, smoothBands } from './spectrum';
import { createVoiceSpectrum } from './voice-spectrum';

/** The EQ of a cue: its curve, which can be dragged, over the spectrum of the running cue. */
export interface EqEditor {
  readonly element: HTMLElement;
  /** Shows the EQ with this id of the cue, from now on; null shows none any more. */
  show(cue: Cue, id: string | null): void;
  draw(): void;
}

export type EqNeeds = Needs<
  'bridge' | 'clock' | 'show' | 'playback' | 'transport' | 'editInProgress'
>;

const FRAME_MS = 50;
const REACH = 30;

export function createEqEditor(services: EqNeeds, graphs: PlayerGraphs): EqEditor {
  const { clock, show, editInProgress } = services;
  const hear = createVoiceSpectrum(services, graphs);
  const element = document.createElement('div');
  element.className = 'eq-editor';
  render(
    html`<header>
        <b>EQ</b> <small>4 BAND + HPF</small>
        <label><input class="eq-enabled" type="checkbox" /> EQ</label>
        <label><input class="eq-hpf" type="checkbox" /> HPF</label>
        <span>H <output class="eq-cutoff" data-i18n-ignore></output></span>
        <label>F <input class="eq-frequency" type="number" min="20" max="20000" step="1" /> Hz</label>
        <label>G <input class="eq-gain" type="number" min="-18" max="18" step="0.1" /> dB</label>
        <label>Q <input class="eq-q" type="number" min="0.1" max="12" step="0.1" /></label>
        <span class="eq-route"><i class="dot"></i> <output class="eq-state">DSP</output> <output class="eq-backend" data-i18n-ignore>—</output></span>
      </header>
      <div class="eq-graph"><canvas></canvas><output class="eq-hint">NO SIGNAL</output></div>`,
    element,
  );
  const find = <Kind extends HTMLElement>(selector: string) =>
    element.querySelector(selector) as Kind;
  const canvas = find<HTMLCanvasElement>('canvas');
  const boxes = {
    eq: find<HTMLInputElement>('.eq-enabled'),
    hpf: find<HTMLInputElement>('.eq-hpf'),
  };
  const fields = {
    frequency: find<HTMLInputElement>('.eq-frequency'),
    gainDb: find<HTMLInputElement>('.eq-gain'),
    q: find<HTMLInputElement>('.eq-q'),
  };

  let shown: { cue: Cue; id: string } | null = null;
  let selectedBand = SOUNDING_BAND;
  let spectrum = SILENT_BANDS;
  let stopFrames: (() => void) | null = null;

  function shownEq(): EqEffect | undefined {
    const chain = shown && normalizeCueProcessorEffects(shown.cue)?.chain;
    return chain?.filter(isEq).find(({ id }) => id === shown?.id);
  }

  function change(edit: (eq: EqEffect) => void): void {
    const effects = shown && normalizeCueProcessorEffects(shown.cue);
    const eq = effects?.chain.filter(isEq).find(({ id }) => id === shown?.id);
    if (!shown || !effects || !eq) return;
    edit(eq);
    const { enabled: _, ...sounding } = eq.params.bands[SOUNDING_BAND] as EqBand;
    Object.assign(eq.params, sounding);
    const { cue } = shown;
    show.edit({ undo: 'Adjust cue EQ' }, (write) => write.cue(cue, { processorEffects: effects }));
    draw();
  }

  function changeBand(edit: (band: EqBand) => void): void {
    change(({ params }) => {
      const band = params.bands[selectedBand];
      if (band) edit(band);
    });
  }

  boxes.eq.addEventListener('change', () => {
    change((eq) => {
      eq.enabled = boxes.eq.checked;
    });
  });
  boxes.hpf.addEventListener('change', () => {
    change(({ params }) => {
      params.hpf.enabled = boxes.hpf.checked;
    });
  });
  const read = {
    frequency: clampEqFrequency,
    gainDb: clampEqGain,
    q: clampEqQ,
  };
  const drawFields = (['frequency', 'gainDb', 'q'] as const).map((name) => {
    // Each letter is heard at once.
    const store = (text: string) =>
      changeBand((band) => {
        band[name] = read[name](text, band[name]);
      });
    return editInProgress.write(fields[name], {
      show: () => textOf(shownEq()?.params.bands[selectedBand], name),
      type: store,
      store,
      left: draw,
    });
  });

  function placeOf({ offsetX, offsetY }: MouseEvent): Point {
    const scale = scaleOf(canvas);
    return { x: offsetX * scale, y: offsetY * scale };
  }

  function nodeAt(event: MouseEvent): Node | null {
    const eq = shownEq();
    return eq ? pickNode(eq.params, canvas, placeOf(event), REACH * scaleOf(canvas)) : null;
  }

  function drag(node: Node, event: MouseEvent): void {
    const { x, y } = placeOf(event);
    const frequency = Math.round(xToFrequency(x, canvas));
    if (node === 'hpf') {
      change(({ params }) => {
        params.hpf.frequency = clampHpfFrequency(frequency);
      });
    } else {
      const gainDb = Math.round(yToGain(y, canvas) * 10) / 10;
      changeBand((band) => Object.assign(band, { frequency, gainDb }));
    }
  }

  canvas.addEventListener('pointerdown', (event) => {
    const node = event.button === 0 ? nodeAt(event) : null;
    if (node === null) return;
    if (node !== 'hpf') selectedBand = node;
    draw();
    followDrag(canvas, event, node === 'hpf' ? 'sideways' : 'anywhere', {
      move: (move) => show.gesture(event, () => drag(node, move)),
      end: draw,
    });
  });
  canvas.addEventListener('dblclick', (event) => {
    const node = nodeAt(event);
    if (node === null || node === 'hpf') return;
    selectedBand = node;
    changeBand((band) => {
      band.gainDb = 0;
    });
  });

  function hearAndDraw(): void {
    // Show mode hides the panel.
    if (!canvas.checkVisibility()) return;
    const active = shown ? services.playback.getActiveCue(shown.cue) : undefined;
    const heard = hear(active);
    spectrum = smoothBands(spectrum, heard.bands);
    find('.dot').classList.toggle('dot-ready', heard.isActive);
    find('.eq-state').textContent = heard.isActive ? 'DSP ACTIVE' : 'DSP';
    find('.eq-backend').textContent = heard.backend;
    find('.eq-hint').textContent = heard.hint;
    const eq = shownEq();
    if (eq) drawEq(canvas, { eq: eq.params, selectedBand, spectrum });
  }

  function draw(): void {
    const eq = shownEq();
    if (!eq) return;
    boxes.eq.checked = eq.enabled;
    boxes.hpf.checked = eq.params.hpf.enabled;
    find('.eq-cutoff').textContent = `${Math.round(eq.params.hpf.frequency)} Hz`;
    for (const drawField of drawFields) drawField();
    drawEq(canvas, { eq: eq.params, selectedBand, spectrum });
  }

  return {
    element,
    draw,
    show(cue, id) {
      if (shown?.cue !== cue || shown.id !== id) {
        selectedBand = SOUNDING_BAND;
        spectrum = SILENT_BANDS;
      }
      shown = id === null ? null : { cue, id };
      if (!shown) stopFrames?.();
      stopFrames = shown && (stopFrames ?? clock.every(FRAME_MS, hearAndDraw));
      draw();
    },
  };
}

function textOf(band: EqBand | undefined, name: 'frequency' | 'gainDb' | 'q'): string {
  if (!band) return '';
  return name === 'frequency' ? String(Math.round(band.frequency)) : band[name].toFixed(1);
}
