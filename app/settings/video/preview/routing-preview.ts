import { isRecord } from '../../../morvane-core/settings/stored-values';
import { ROUTING_PREVIEW } from '../../../morvane-core/video/routing-preview';

const MODES = new Map([
  ['duplicate-zones', 'Duplicate to Zones'],
  ['selected-zones', 'Selected Zones'],
]);

/** How the cue that is selected in the workspace stands on this output. */
export function readRoutingPreview(outputId: string): string {
  const { outputProfileId, outputId: other, playbackMode } = readRecord();
  const shownId = String(outputProfileId || other || '').trim();
  if (shownId === '' || shownId !== outputId) return 'Output Composition';
  return MODES.get(String(playbackMode)) ?? 'Video Wall';
}

function readRecord(): Record<string, unknown> {
  try {
    const record: unknown = JSON.parse(localStorage.getItem(ROUTING_PREVIEW) ?? '{}');
    return isRecord(record) ? record : {};
  } catch {
    return {};
  }
}
