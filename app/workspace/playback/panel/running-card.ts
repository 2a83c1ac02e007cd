import { html, render } from 'lit-html';
import { getCueTypeIcon } from '../../show-model';
import type { Engine } from '../engine';
import type { Run } from '../run/run';
import {
  cardHead,
  getPointerFractionOnElement,
  markState,
  partOf,
  showTarget,
  writeFill,
  writeText,
} from './card-parts';
import { formatTime, getCardView } from './card-view';
import { truncateCueNameForPanel } from './next-cue';
import type { Card } from './refresh';

/** A card in the page. */
export interface PageCard extends Card {
  readonly element: HTMLElement;
}

const LONGEST_NAME = 32;

/** Shows how far a cue or group has got, moves it by its bar, and stops it. */
export function createRunningCard(engine: Engine, run: Run): PageCard {
  const { cue, isGroup } = run;
  /** The bar is the whole run, also when the times leave the Delay In out. */
  function aim(event: PointerEvent): number {
    const track = event.currentTarget as HTMLElement;
    const { total } = engine.getDisplayTimes(run);
    const fraction = getPointerFractionOnElement(event, track);
    const target = formatTime(fraction * total);
    showTarget(track, fraction, isGroup ? `${target} / ${formatTime(total)}` : target);
    return fraction * total;
  }
  function press(event: PointerEvent): void {
    event.preventDefault();
    event.stopPropagation();
    if (event.button !== 0) return;
    const targetSeconds = aim(event);
    engine.services.watchdogLog('native-position-authority-seek', {
      reason: 'running-cue-progress-seek',
      activeId: run.id,
      cueNumber: cue.number,
      isGroup,
      targetSeconds,
    });
    engine.seekActiveBranch(run, targetSeconds);
  }

  const element = document.createElement('div');
  element.className = 'running-cue-card';
  element.classList.toggle('running-group-cue-card', isGroup);
  element.classList.toggle('running-child-cue-card', run.parent !== null);
  render(
    html`${cardHead(engine, run, getCueTypeIcon(cue) || '▶')}
      <div
        class="running-cue-track"
        title="Click to jump playback position"
        @pointerenter=${aim}
        @pointermove=${aim}
        @pointerdown=${press}
      >
        <div class="running-cue-fill"></div>
        <span class="running-cue-tooltip" data-i18n-ignore>00:00</span>
      </div>
      <div class="running-cue-times" data-i18n-ignore>
        <span><small></small><span class="running-cue-current"></span></span>
        <span class="running-cue-total"></span>
      </div>`,
    element,
  );
  const title = partOf(element, 'running-cue-title');
  const number = partOf(element, 'running-cue-number');
  const name = partOf(element, 'running-cue-name');
  const fill = partOf(element, 'running-cue-fill');
  const current = partOf(element, 'running-cue-current');
  const label = partOf(element, 'running-cue-times small');
  const total = partOf(element, 'running-cue-total');

  return {
    element,
    refresh() {
      const shown = engine.getShownRun(run);
      const view = getCardView(shown, engine.getMoment(shown));
      // The operator may rename a cue that runs.
      title.title = `${cue.number} · ${cue.name}`;
      writeText(number, `${cue.number} ·`);
      writeText(name, cue.name ? truncateCueNameForPanel(cue.name, LONGEST_NAME) : 'Running Cue');
      writeFill(fill, view.fill);
      writeText(label, view.label);
      writeText(current, view.current);
      writeText(total, view.total);
      element.classList.toggle('running-delay-countdown', view.label !== '');
      markState(element, run);
    },
  };
}
