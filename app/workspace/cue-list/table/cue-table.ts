import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { oncePerFrame } from '../../../page/once-per-frame';
import type { Needs } from '../../services';
import {
  type Cue,
  getCueRuntimeState,
  getCuesHiddenByCollapse,
  isGroupCue,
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
      class="cue-row"
      draggable="true"
      data-cue=${cue.id}
      aria-current=${cue === selection.current}
      aria-selected=${selected.has(cue)}
    >
      <span class="cue-running">${isRunning(cue) ? '▶' : nothing}</span>
      <span data-i18n-ignore>${cue.number}</span>
      <span data-i18n-ignore style=${`padding-inline-start: ${(cue.level ?? 0) * 18}px`}>
        ${isGroupCue(cue) ? html`<button type="button">${cue.collapsed ? '▸' : '▾'}</button>` : nothing}
        <span>${cue.name}</span>
      </span>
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
