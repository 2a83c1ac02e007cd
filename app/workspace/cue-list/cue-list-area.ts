import type { Needs } from '../services';
import { showListTabs } from './list-tabs';
import { updateGoButtonAvailability } from './selection/go-button';
import { type CueSelecting, followSelection } from './selection/select-cue';
import { type CueTable, showCueTable } from './table/cue-table';
import { startMainCuelistCenterSync } from './table/list-centre';
import { createTransferDrag } from './transfer-drag';

/** Brings the tabs and the rows below them to life. Null when the page has none. */
export function initCueListArea(
  services: Needs<'show' | 'cueList' | 'playback' | 'transport' | 'control' | 'clock'>,
  selecting: CueSelecting,
): CueTable | null {
  const area = document.querySelector<HTMLElement>('.cue-list-area');
  const [tabs, add, rows, go] = ['cueListTabs', 'addCueListTab', 'cueTableBody', 'goBtn'].map(
    (id) => document.getElementById(id),
  );
  if (!area || !tabs || !add || !rows || !go) return null;
  showListTabs(services, tabs, add);
  followSelection(services);
  services.show.onChange(() => updateGoButtonAvailability(services, go));
  updateGoButtonAvailability(services, go);
  startMainCuelistCenterSync(services.clock, area);
  return showCueTable(services, selecting, createTransferDrag(services, area), rows);
}
