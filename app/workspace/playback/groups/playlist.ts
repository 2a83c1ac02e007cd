import { type Cue, getPlaylistTimeline, isPlayableCue } from '../../show-model';
import type { Engine } from '../engine';
import { getRowsAsPlayed } from '../run/begun-as';
import type { GroupPlay, Run } from '../run/run';
import { type Order, playOneByOne } from './one-by-one';
import { resolvePlaylistTimelinePosition } from './seek';

/** Plays the children from top to bottom, as the rows stand when the next one is due. */
export function playPlaylist(engine: Engine, run: Run): GroupPlay {
  const { show } = engine.services;
  return playOneByOne(engine, run, {
    ...createPlaylistOrder(),
    find(seconds) {
      const cues = show.homeOf(run.cue)?.cues ?? [];
      const rows = getRowsAsPlayed(run, cues);
      const place = resolvePlaylistTimelinePosition(getPlaylistTimeline(run.cue, rows), seconds);
      const child = place && cues[rows.indexOf(place.child)];
      return child ? { child, at: place.at } : null;
    },
  });
}

function createPlaylistOrder(): Order {
  /** The child that plays, and those before it. */
  let passed: readonly Cue[] = [];
  return {
    begin() {
      passed = [];
    },
    next(children) {
      // When the child that plays has left the group, the group goes on after the one before.
      const last = passed.findLast((cue) => children.includes(cue));
      return children.slice(last ? children.indexOf(last) + 1 : 0).find(isPlayableCue);
    },
    take(child, children) {
      passed = children.slice(0, children.indexOf(child) + 1);
    },
  };
}
