import type { ActiveCue } from '../playback';
import { getGroupPlaybackMode, type Show } from '../show-model';

/**
 * Whether the film of the first run lies below that of the second, whichever is ready first. Films
 * that a group plays together lie as its rows do. What has a longer Delay In there comes later, and
 * lies above. All others lie as they come.
 */
export function liesBelow(one: ActiveCue, other: ActiveCue, show: Pick<Show, 'homeOf'>): boolean {
  const [ways, otherWays] = [getWayUp(one), getWayUp(other)];
  const group = ways.find((run) => otherWays.includes(run));
  if (!group || getGroupPlaybackMode(group.cue) !== 'All') return false;
  const [child, otherChild] = [ways, otherWays].map((way) => way[way.indexOf(group) - 1]);
  if (!child || !otherChild) return false;
  const later = getDelay(otherChild) - getDelay(child);
  const rows = show.homeOf(group.cue)?.cues ?? [];
  return later > 0 || (later === 0 && rows.indexOf(child.cue) < rows.indexOf(otherChild.cue));
}

/** The run, its group, the group around that and so on. */
function getWayUp(run: ActiveCue): ActiveCue[] {
  return [run, ...(run.parent ? getWayUp(run.parent) : [])];
}

const getDelay = ({ begunLengths }: ActiveCue) => begunLengths.delayIn ?? 0;
