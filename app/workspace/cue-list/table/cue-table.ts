import { html, nothing, render } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { oncePerFrame } from '../../../page/once-per-frame';
import type { Needs } from '../../services';
import {
  type Cue,
  getCueRuntimeState,
  getCuesHiddenByCollapse,
  getDurationDisplay,
  isGroupCue,
  isNonPlayableCue,
  onCueRuntimeState,
} from '../../show-model';
import type { TransferDrag } from '../transfer-drag';
import { showCueTransferContextMenu } from '../transfer-menu';

/** Draws the rows of the visible list, and lets the operator select and move them. */
export function showCueTable(
  services: Needs<'show' | 'cueList' | 'playback' | 'clock'>,
  transfer: TransferDrag,
  body: HTMLElement,
): void {
  const { show, cueList, playback, clock } = services;

  function draw(): void {
    const { cues, selection } = show.active;
    const hidden = getCuesHiddenByCollapse(cues);
    const selected = new Set(selection.cues);
    const row = (cue: Cue) => html`<div
      class=${classMap({
        'cue-row': true,
        selected: cue === selection.current,
        'cue-selected': selected.has(cue),
        'disabled-cue-row': cue.armed === false,
        'section-cue-row': isNonPlayableCue(cue),
      })}
      style=${`--cue-row-color: ${cue.color}`}
      draggable="true"
      data-cue=${cue.id}
      data-i18n-ignore
    >
      <span class="cue-status">
        <span class="cue-transport-icon">${isRunning(cue) ? '▶' : nothing}</span>
      </span>
      <span class="cue-id">${cue.number}</span>
      <span class="cue-name">
        <span class="cue-indent" style=${`--cue-indent-width: ${(cue.level ?? 0) * 18}px`}></span>
        ${isGroupCue(cue) ? html`<button type="button" class="cue-expander">${cue.collapsed ? '▸' : '▾'}</button>` : nothing}
        <span class="cue-name-text">${cue.name}</span>
      </span>
      <span></span>
      <span class="cue-time">${cue.preWait}</span>
      <span class="cue-time">${isNonPlayableCue(cue) ? nothing : getDurationDisplay(cue)}</span>
      <span class="cue-time">${cue.postWait}</span>
    </div>`;
    const visible = cues.filter((cue) => !hidden.has(cue));
    render(
      repeat(visible, ({ id }) => id, row),
      body,
    );
  }

  function isRunning(cue: Cue): boolean {
    return !!playback.getActiveCue(cue) || getCueRuntimeState(cue) === 'PLAYING';
  }

  function rowAt({ target }: Event) {
    const row = target instanceof Element && target.closest<HTMLElement>('[data-cue]');
    const cue = row && show.active.cues.find(({ id }) => id === row.dataset.cue);
    return cue ? { row, cue } : null;
  }

  function dropPlace(event: DragEvent) {
    const dragged = transfer.draggedCue(event);
    const at = rowAt(event);
    if (!dragged || !at || at.cue === dragged) return null;
    const { top, height } = at.row.getBoundingClientRect();
    const y = (event.clientY - top) / height;
    const half = y < 0.5 ? 'before' : 'after';
    const isInside = isGroupCue(at.cue) && y > 0.25 && y < 0.75;
    return { dragged, target: at.cue, place: isInside ? 'inside' : half } as const;
  }

  body.addEventListener('click', (event) => {
    const cue = rowAt(event)?.cue;
    if (!cue) return;
    if (event.target instanceof HTMLButtonElement) {
      show.edit({}, (write) => write.cue(cue, { collapsed: !cue.collapsed }));
    } else {
      cueList.selectCue(cue);
    }
  });
  body.addEventListener('contextmenu', (event) => {
    const cue = rowAt(event)?.cue;
    if (cue) showCueTransferContextMenu(services, event, cue);
  });
  body.addEventListener('dragstart', (event) => {
    const cue = rowAt(event)?.cue;
    if (cue) transfer.beginCueListTransferDrag(cue, event);
  });
  body.addEventListener('dragover', (event) => {
    if (dropPlace(event)) event.preventDefault();
  });
  body.addEventListener('drop', (event) => {
    const drop = dropPlace(event);
    if (drop) show.moveCueByDrag(drop.dragged, drop.target, drop.place);
  });
  body.addEventListener('dragend', transfer.endCueListTransferDrag);

  const drawSoon = oncePerFrame(clock, draw);
  show.onChange(drawSoon);
  playback.onChange(drawSoon);
  onCueRuntimeState(drawSoon);
  draw();
}
