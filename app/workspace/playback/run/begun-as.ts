import {
  asPlayed,
  type Cue,
  getGroupPlaybackMode,
  playsTheSame,
  updateAllGroupDurations,
} from '../../show-model';
import type { Engine } from '../engine';
import type { Run } from './run';

/** The run reads what it plays now. From now on another file is for the next run. */
export function keepBegunAs({ services: { show } }: Engine, run: Run): void {
  const { cue, isGroup } = run;
  const followGroup = (group: Run) => {
    group.begunAs = getGroupAsPlayed(group, show.homeOf(group.cue)?.cues ?? []);
  };
  run.begunAs = { ...cue };
  // A cue that begins anew, as in the next round, brings its new file along.
  for (let group = run.parent; group; group = group.parent) followGroup(group);
  const stop = show.onChange((changes) => {
    if (isGroup) followGroup(run);
    else if (changes.some((change) => change.what === 'cue' && change.cue === cue)) {
      if (run.begunAs && playsTheSame(cue, run.begunAs)) run.begunAs = { ...cue };
    }
  });
  run.decks.push({ stop });
}

/** The rows of a list as a running group plays them: what has begun keeps its file. */
export function getRowsAsPlayed(group: Run, cues: readonly Cue[]): Cue[] {
  const played = new Map(getStarted(group).map((run) => [run.cue, asPlayed(run)]));
  return cues.map((cue) => played.get(cue) ?? cue);
}

function getGroupAsPlayed(group: Run, cues: readonly Cue[]): Cue {
  const { cue, begunAs } = group;
  const own = { ...cue, groupPlaybackMode: getGroupPlaybackMode(begunAs ?? cue) };
  const isAsItWas = own.groupPlaybackMode === getGroupPlaybackMode(cue);
  if (isAsItWas && getStarted(group).every((run) => asPlayed(run) === run.cue)) return own;
  const rows = getRowsAsPlayed(group, cues).map((row) => (row === cue ? own : row));
  return { ...own, ...updateAllGroupDurations(rows).get(own) };
}

/** All that the group has started in its present round, at any depth. */
function getStarted({ children }: Run): Run[] {
  return [...children].flatMap((child) => [child, ...getStarted(child)]);
}
