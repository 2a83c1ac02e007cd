import { readProjectSettings } from '../../../morvane-core/shows/project-profiles';
import type { Needs } from '../../services';
import type { Cue } from '../cue/cue';
import { getStoredCuesText } from '../cue/stored-cue';
import { getStoredListsText } from '../lists/stored-lists';
import type { CueList } from '../show';

/** How many cues are written out between two moments at which the caller may pause. */
const AT_ONCE = 20;

/**
 * Writes the cues out ahead, little by little: `buildShowSavePayload` takes the texts that are
 * there, and is quick then.
 */
export function* textsAhead(lists: readonly CueList[]): Generator<void> {
  for (const list of lists) {
    for (let row = 0; row < list.cues.length; row += AT_ONCE) {
      const cues = list.cues.slice(row, row + AT_ONCE);
      getStoredListsText([{ ...list, cues }]);
      if (list === lists[0]) topCuesText(cues);
      yield;
    }
  }
}

const topCuesText = (cues: readonly Cue[]) => getStoredCuesText(cues, 2);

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
  "cues": ${topCuesText(lists[0]?.cues ?? [])},
  "cuelists": ${getStoredListsText(lists)},
  "activeCuelistId": ${JSON.stringify(active.id)},
  "projectSettings": ${JSON.stringify(projectSettings, null, 2).replaceAll('\n', '\n  ')}
}`;
}
