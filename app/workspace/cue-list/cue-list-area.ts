import { findElement } from '../../page/find-element';
import type { Needs } from '../services';
import { updateGoButtonAvailability } from './left-panel/go-button';
import { type CueSelecting, followSelection } from './selection/select-cue';
import { type CueTable, showCueTable } from './table/cue-table';
import { startMainCuelistCenterSync } from './table/list-centre';
import { showListTabs } from './tabs/list-tabs';
import { createTransferDrag } from './tabs/transfer-drag';

/** Brings the tabs and the rows below them to life. */
export function initCueListArea(
  services: Needs<
    'show' | 'cueList' | 'playback' | 'transport' | 'media' | 'control' | 'clock' | 'editInProgress'
  >,
  selecting: CueSelecting,
): CueTable {
  const area = findElement('cueListArea');
  showListTabs(services, findElement('cueListTabs'), findElement('addCueListTab'));
  followSelection(services);
  const go = findElement('goBtn');
  services.show.onChange(() => updateGoButtonAvailability(services, go));
  updateGoButtonAvailability(services, go);
  startMainCuelistCenterSync(services.clock, area);
  const transfer = createTransferDrag(services, area);
  return showCueTable(services, selecting, transfer, findElement('cueTableBody'));
}
