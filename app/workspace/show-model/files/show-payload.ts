import { readProjectSettings } from '../../../morvane-core/shows/project-profiles';
import type { Needs } from '../../services';
import { getStoredCuesText } from '../cue/stored-cue';
import { getStoredListsText } from '../lists/stored-lists';

/**
 * The open show as its file holds it, in JSON. The first list stands in it twice: programs that
 * know a single list look for its cues at the top.
 */
export function buildShowSavePayload(services: Needs<'show' | 'settings' | 'mixer'>): string {
  const { lists, active } = services.show;
  const { document } = services.settings;
  const projectSettings = readProjectSettings({
    ...document,
    audio: { ...document.audio, masterDb: services.mixer.master.db },
  });
  return `{
  "cues": ${getStoredCuesText(lists[0]?.cues ?? [], 2)},
  "cuelists": ${getStoredListsText(lists)},
  "activeCuelistId": ${JSON.stringify(active.id)},
  "projectSettings": ${JSON.stringify(projectSettings, null, 2).replaceAll('\n', '\n  ')}
}`;
}
