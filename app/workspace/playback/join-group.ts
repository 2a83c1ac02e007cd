import { getGroupPlaybackMode, isMediaCue } from '../show-model';
import type { Engine } from './engine';
import type { Jump, Run } from './run/run';
import { arrive, setOut } from './run/time';

/** A show isn't held up any longer by a file that may never come. */
const LONGEST_WAIT_MS = 15_000;

/** How what a jump starts in the midst of a group meets the others of it. */
export interface JoinGroup {
  /**
   * While others of its group play, the time of the run goes on with theirs, and it joins them where
   * they are once it is ready.
   */
  joinGroup(run: Run): void;
  /**
   * A jump has left nothing playing that its songs and films could join. The time of its runs stands
   * still until the first of these is ready, so that it begins where the jump has led. `begun` are
   * the runs that had begun before the jump.
   */
  awaitFirst(runs: readonly Run[], begun: readonly Run[]): void;
  /** The song or film is ready, or takes too long: a jump that waits for it is over. */
  endWaitFor(run: Run): void;
}

export function createJoinGroup(engine: Engine): JoinGroup {
  const { clock } = engine.services;

  function end(jump: Jump): void {
    arrive(engine.activeCues(), jump, clock.now());
  }

  function endWaitFor(run: Run): void {
    const jump = engine.activeCues().find((one) => one.jump?.awaited.has(run))?.jump;
    if (!jump) return;
    // The others join this one.
    for (const one of jump.awaited) engine.setMediaSeconds(one, one.startAtSeconds);
    end(jump);
  }

  return {
    endWaitFor,

    joinGroup(run) {
      for (let group = run.parent; group; group = group.parent) {
        if (group.mediaStartTime === null || getGroupPlaybackMode(group.cue) !== 'All') continue;
        engine.setMediaSeconds(run, run.startAtSeconds);
        run.goesBy = group.goesBy;
        return;
      }
    },

    awaitFirst(runs, begun) {
      const jump: Jump = { awaited: new Set(runs.filter(isJoining)) };
      if (jump.awaited.size === 0) return;
      for (const run of jump.awaited) {
        run.mediaStartTime = null;
        run.timers.after(LONGEST_WAIT_MS, () => endWaitFor(run));
        run.decks.push({
          stop() {
            jump.awaited.delete(run);
            if (jump.awaited.size === 0) end(jump);
          },
        });
      }
      // A group that the jump has started needs its time to let what it holds begin together.
      const standing = runs.filter((run) => run.phase === 'delay-in' || begun.includes(run));
      const others = standing.filter((run) => !jump.awaited.has(run));
      setOut(others, jump, clock.now());
    },
  };
}

/** Whether the song or film is being readied, and is to join its group. */
function isJoining({ cue, phase, hasBegun, mediaStartTime }: Run): boolean {
  return phase === 'starting' && !hasBegun && mediaStartTime !== null && isMediaCue(cue);
}
