import { type Cue, forCueType } from '../../show-model';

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

const BY_TYPE: Readonly<Record<string, readonly PropertiesTab[]>> = {
  section: ['basics'],
  group: GROUP,
  hold: ACTION,
  osc: ACTION,
  midi: ACTION,
  timecode: ACTION,
  play: ACTION,
  pause: ACTION,
  stop: ACTION,
  fade: ACTION,
  release: ACTION,
};

/** The tabs that a cue has. One that was chosen in the Sequence panel has those of its group. */
export function getVisiblePropertyTabsForCue(
  cue: Pick<Cue, 'type'> | undefined,
  preserveTab?: PropertiesTab,
): readonly PropertiesTab[] {
  if (!cue) return ['basics'];
  const tabs = preserveTab === 'timeline' ? GROUP : (forCueType(BY_TYPE, cue) ?? SOUND);
  return tabs.filter((tab) => tab !== 'processing' || MORVANE_PRE_RELEASE_PROCESSOR_ENABLED);
}
