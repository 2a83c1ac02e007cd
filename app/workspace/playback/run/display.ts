import { asPlayed, getGroupPlaybackMode } from '../../show-model';
import type { Engine } from '../engine';
import { type DisplayTimes, getLifecycleTimes, type Moment } from './display-clock';
import type { Run } from './run';

/** What the operator reads of a run. */
export interface Display {
  /** The run whose times the card shows: a Random group is as long as the child that it plays. */
  getShownRun(run: Run): Run;
  getMoment(run: Run): Moment;
  /** Delay In and Delay Out included. */
  getDisplayTimes(run: Run): DisplayTimes;
}

export function createDisplay(engine: Engine): Display {
  function getShownRun(run: Run): Run {
    if (!run.isGroup || getGroupPlaybackMode(asPlayed(run)) !== 'Random') return run;
    const child = run.group?.getWindow?.().current;
    const active = child && engine.getActiveCue(child);
    return active ? getShownRun(active) : run;
  }

  function getMoment(run: Run): Moment {
    return { now: engine.timeOf(run), mediaSeconds: engine.getMediaSeconds(run) };
  }

  return {
    getShownRun,
    getMoment,
    getDisplayTimes(run) {
      const shown = getShownRun(run);
      return getLifecycleTimes(shown, getMoment(shown));
    },
  };
}
