import { readProjectSettings } from '../../../morvane-core/shows/project-profiles';
import type { Needs } from '../../services';
import type { Cue } from '../cue/cue';
import { storedCuesParts } from '../cue/stored-cue';
import { storedListsParts } from '../lists/stored-lists';
import type { CueList } from '../show';

type PayloadNeeds = Needs<'show' | 'settings' | 'mixer'>;

/**
 * The open show as its file holds it, in JSON. It comes in parts: to put a big show together takes
 * several frames. The first list stands in it twice, as programs that know a single list look for
 * its cues at the top.
 */
export function showPayloadParts({ show, settings, mixer }: PayloadNeeds): string[] {
  const { lists, visible } = show;
  const { document } = settings;
  const projectSettings = readProjectSettings({
    ...document,
    audio: { ...document.audio, masterDb: mixer.master.db },
  });
  return [
    '{\n  "cues": ',
    ...topCuesParts(lists[0]?.cues ?? []),
    ',\n  "cuelists": ',
    ...storedListsParts(lists),
    `,
  "activeCuelistId": ${JSON.stringify(visible.id)},
  "projectSettings": ${JSON.stringify(projectSettings, null, 2).replaceAll('\n', '\n  ')}
}`,
  ];
}

const topCuesParts = (cues: readonly Cue[]) => storedCuesParts(cues, 2);

/** How many cues are written out between two moments at which the caller may pause. */
const AT_ONCE = 20;

/**
 * Writes out, little by little, the cues that were changed since they were written out last.
 * `showPayloadParts` then finds their texts and is quick.
 */
export function* writeCuesAhead(lists: readonly CueList[]): Generator<void> {
  for (const list of lists) {
    for (let row = 0; row < list.cues.length; row += AT_ONCE) {
      const cues = list.cues.slice(row, row + AT_ONCE);
      storedListsParts([{ ...list, cues }]);
      if (list === lists[0]) topCuesParts(cues);
      yield;
    }
  }
}
