import type { Needs } from '../services';
import { showListTabs } from './list-tabs';
import { showCueTable } from './table/cue-table';
import { showEditButtons } from './table/edit-buttons';
import { createTransferDrag } from './transfer-drag';

/** Brings the tabs and the rows below them to life. */
export function initCueListArea(services: Needs<'show' | 'cueList' | 'playback' | 'clock'>): void {
  const area = document.querySelector<HTMLElement>('.cue-list-area');
  const [tabs, add, rows, buttons] = [
    'cueListTabs',
    'addCueListTab',
    'cueTableBody',
    'editButtons',
  ].map((id) => document.getElementById(id));
  if (!area || !tabs || !add || !rows || !buttons) return;
  showListTabs(services, tabs, add);
  showCueTable(services, createTransferDrag(services, area), rows);
  showEditButtons(services, buttons);
}
