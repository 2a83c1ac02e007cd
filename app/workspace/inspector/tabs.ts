import { CUE_TYPES, type Cue, forCueType, isGroupCue, isNonPlayableCue } from '../show-model';

/** The tabs of the bottom panel, by the keys that their buttons carry. */
export type PropertiesTab =
  'basics' | 'triggers' | 'routing' | 'time-loops' | 'mode' | 'timeline' | 'levels' | 'processing';

/** Effects aren't ready for a show: their tab stays hidden. */
const MORVANE_PRE_RELEASE_PROCESSOR_ENABLED = globalThis.tavolenPreRelease === true;

const SOUND: readonly PropertiesTab[] = [
  'basics',
  'triggers',
  'routing',
  'time-loops',
  'levels',
  'processing',
];
const GROUP: readonly PropertiesTab[] = ['basics', 'triggers', 'mode', 'timeline'];
const ACTION: readonly PropertiesTab[] = ['basics', 'triggers'];

/** The tabs that a cue has. A cue that was chosen in the Sequence panel has those of its group. */
export function getVisiblePropertyTabsForCue(
  cue: Pick<Cue, 'type'> | undefined,
  preserveTab?: PropertiesTab,
): readonly PropertiesTab[] {
  if (!cue) return ['basics'];
  const tabs = preserveTab === 'timeline' ? GROUP : getTabs(cue);
  return tabs.filter((tab) => tab !== 'processing' || MORVANE_PRE_RELEASE_PROCESSOR_ENABLED);
}

function getTabs(cue: Pick<Cue, 'type'>): readonly PropertiesTab[] {
  if (isNonPlayableCue(cue)) return ['basics'];
  if (isGroupCue(cue)) return GROUP;
  const known = forCueType(CUE_TYPES, cue);
  // What only other versions know may be heard or seen.
  return known && known.takes !== 'file' ? ACTION : SOUND;
}
