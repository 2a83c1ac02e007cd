import { findElement } from '../../../page/find-element';
import { type Cue, normalizeCueType } from '../../show-model';
import type { PropertiesTab } from './tabs';

/**
 * Shows the rows that all of these cues have a use for: `data-for` names the types of a row, and
 * `data-not-for` those that lack it.
 */
export function drawRowsOfTypes(tab: PropertiesTab, cues: readonly Cue[]): void {
  const types = new Set(cues.map(({ type }) => normalizeCueType(type)));
  const panel = findElement(`tab-${tab}`);
  for (const row of panel.querySelectorAll<HTMLElement>('[data-for]')) {
    const known = row.dataset.for?.split(' ') ?? [];
    row.hidden = types.size === 0 || [...types].some((type) => !known.includes(type));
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
