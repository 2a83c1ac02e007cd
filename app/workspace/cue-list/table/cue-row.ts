import { render } from 'lit-html';
import { cells } from './columns';
import type { RowView } from './row-view';

const INDENT_PX = 18;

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
