import { findElement } from '../../page/find-element';
import type { Needs } from '../services';
import { showListTabs } from './list-tabs';
import { updateGoButtonAvailability } from './selection/go-button';
import { type CueSelecting, followSelection } from './selection/select-cue';
import { type CueTable, showCueTable } from './table/cue-table';
import { startMainCuelistCenterSync } from './table/list-centre';
import { createTransferDrag } from './transfer-drag';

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
