import { findElement } from '../../page/find-element';
import { type Cue, getCueTypeRecord } from '../show-model';
import type { PropertiesTab } from './tabs';

/**
 * Shows the rows that all of these cues have a use for: `data-for` names the types of a row,
 * `data-not-for` the one that lacks it, and `data-takes` what types with this row take.
 */
export function drawRowsOfTypes(tab: PropertiesTab, cues: readonly Cue[]): void {
  const types = new Set<string>(cues.map(({ type }) => type));
  const panel = findElement(`tab-${tab}`);
  for (const row of panel.querySelectorAll<HTMLElement>('[data-for]')) {
    const known = row.dataset.for?.split(' ') ?? [];
    row.hidden = types.size === 0 || [...types].some((type) => !known.includes(type));
  }
  for (const row of panel.querySelectorAll<HTMLElement>('[data-takes]')) {
    const isFor = (cue: Cue) => getCueTypeRecord(cue).takes === row.dataset.takes;
    row.hidden = types.size === 0 || !cues.every(isFor);
  }
  for (const row of panel.querySelectorAll<HTMLElement>('[data-not-for]')) {
    row.hidden = types.size > 0 && [...types].every((type) => type === row.dataset.notFor);
  }
  if (tab !== 'triggers') return;
  const rows = [...panel.querySelectorAll<HTMLElement>('.action-rows')];
  findElement('startRulesActionPanel').hidden = rows.every(({ hidden }) => hidden);
  const isSound = types.has('Audio') || types.has('Video');
  findElement('startRulesActionTitle').textContent = isSound ? 'AUDIO ACTIONS' : 'CONTROL ACTION';
}
