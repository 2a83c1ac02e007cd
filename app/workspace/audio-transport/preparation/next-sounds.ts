import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import {
  type Cue,
  cuesInTurn,
  getCueTypeRecord,
  getGoCue,
  getGroupPlaybackMode,
  getNextFollowCue,
  getParentGroupInfo,
  getPlayableGroupChildren,
  isGroupCue,
  isMediaCue,
} from '../../show-model';

/** So many cues with sound are readied from the next GO on, each with all that it starts. */
export const MORVANE_NATIVE_PREPARATION_ACTIVE_WINDOW = 2;

type Area = Needs<'show' | 'playback' | 'media'>;

/**
 * The cues with sound that start next, in lists of those that start together: first what follows
 * running cues by itself, then from the selected cue on, where the operator presses GO.
 */
export function collectNativeAudioPreparationCandidates(area: Area): Cue[][] {
  const { show, playback } = area;
  const { cues } = show.visible;
  const candidates = playback
    .activeCues()
    .map((active) => getCuesStartedBy(followerOf(active, area), area));
  const next = getGoCue(show.visible);
  let left = MORVANE_NATIVE_PREPARATION_ACTIVE_WINDOW;
  for (const cue of cuesInTurn(cues, next ? cues.indexOf(next) : 0)) {
    if (left === 0) break;
    const together = getCuesStartedBy(cue, area);
    candidates.push(together);
    // What follows at once starts with the same GO.
    if (together.length > 0 && (takesTime(cue) || !cue.autoFollow)) left -= 1;
  }
  return candidates.filter((together) => together.length > 0);
}

/**
 * The cues with sound that begin when a key, a pad, a message, a time or a timecode starts a cue:
 * those nearest to the next GO first, and those of other lists last.
 */
export function collectTriggeredCues(area: Area & Needs<'control'>): Cue[] {
  const { show, control } = area;
  const { cues } = show.visible;
  const rows = new Map(cues.map((cue, row) => [cue, row]));
  const next = getGoCue(show.visible);
  const nextRow = next ? cues.indexOf(next) : 0;
  const distanceOf = (cue: Cue) => Math.abs((rows.get(cue) ?? Number.MAX_SAFE_INTEGER) - nextRow);
  const nearestFirst = control.getTriggeredCues().toSorted((a, b) => distanceOf(a) - distanceOf(b));
  return [...new Set(nearestFirst.flatMap((cue) => getCuesStartedBy(cue, area)))];
}

/** All cues with sound that begin when this one does: what its group holds, or what it plays. */
export function getCuesStartedBy(cue: Cue | null, { show, playback, media }: Area): Cue[] {
  const started = new Set<Cue>();
  const add = (one: Cue) => {
    if (started.has(one)) return;
    started.add(one);
    startedDirectly(one).forEach(add);
  };
  function startedDirectly(one: Cue): readonly Cue[] {
    if (one.type === 'Play') {
      const target = playback.resolveActionTarget(one);
      return target.status === 'ok' ? [target.cue] : [];
    }
    if (!isGroupCue(one)) return [];
    const children = getPlayableGroupChildren(one, show.homeOf(one)?.cues ?? []);
    // A Random group may begin with any of its children.
    if (getGroupPlaybackMode(one) !== 'Playlist') return children;
    const first = children.findIndex(takesTime);
    return children.slice(0, first < 0 ? children.length : first + 1);
  }
  if (cue) add(cue);
  return [...started].filter((one) => isMediaCue(one) && media.getCueAudioSrc(one) !== null);
}

/** The outermost group that starts this cue together with others; else the cue itself. */
export function getStarter(cue: Cue, { show }: Needs<'show'>): Cue {
  const group = getParentGroupInfo(cue, show.homeOf(cue)?.cues ?? []);
  return group && getGroupPlaybackMode(group) === 'All' ? getStarter(group, { show }) : cue;
}

function followerOf(active: ActiveCue, { show, playback }: Needs<'show' | 'playback'>): Cue | null {
  const next = active.isGroup ? playback.getPlaylistWindow(active).next : null;
  if (next || !active.cue.autoFollow || active.parent) return next;
  const list = show.homeOf(active.cue);
  return list ? getNextFollowCue(active.cue, list.cues) : null;
}

function takesTime(cue: Cue): boolean {
  return getCueTypeRecord(cue).length !== 'nothing';
}
