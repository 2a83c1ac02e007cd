import { asPlayed, getCueTypeRecord, getGroupPlaybackMode, isMediaCue } from '../show-model';
import type { Engine } from './engine';
import type { Jump, Run } from './run/run';
import type { Sought } from './seek';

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
   * A jump that has left nothing to be heard or seen waits for the first song or film that it has
   * started, so that this begins where the jump has led. Until then time stands still for lights,
   * timecode and cards. False when there is nothing to wait for. `begun` are the runs that had begun
   * before the jump, and `sought` those that it moves.
   */
  awaitFirst(runs: readonly Run[], begun: readonly Run[], sought: readonly Sought[]): boolean;
  /** The song or film is ready, or takes too long: a jump that waits for it is over. */
  endWaitFor(run: Run): void;
}

export function createJoinGroup(engine: Engine): JoinGroup {
  function endWaitFor(run: Run): void {
    const jumps = new Set(engine.activeCues().map(({ jump }) => jump));
    for (const jump of jumps) {
      if (!jump?.awaited.has(run)) continue;
      // The others join this one.
      for (const one of jump.awaited) engine.setMediaSeconds(one, one.startAtSeconds);
      void engine.endJump(jump);
    }
  }

  return {
    endWaitFor,

    joinGroup(run) {
      for (let group = run.parent; group; group = group.parent) {
        if (group.mediaStartTime === null || getGroupPlaybackMode(asPlayed(group)) !== 'All')
          continue;
        engine.setMediaSeconds(run, run.startAtSeconds);
        run.goesBy = group.goesBy;
        return;
      }
    },

    awaitFirst(runs, begun, sought) {
      const awaited = new Set(runs.filter(isJoining));
      if (awaited.size === 0 || sought.some(({ run }) => isMediaCue(run.cue))) return false;
      const started = runs.filter((run) => run.phase !== 'delay-in' && !begun.includes(run));
      // A group that the jump has started needs its time to let what it holds begin together.
      const groups = started.filter((run) => run.isGroup && run.mediaStartTime !== null);
      const places = groups.map((group) => [group, engine.getMediaSeconds(group)] as const);
      const jump: Jump = { sought, awaited, groups: new Map(places) };
      for (const run of awaited) {
        run.mediaStartTime = null;
        run.timers.after(LONGEST_WAIT_MS, () => endWaitFor(run));
        run.decks.push({
          stop() {
            awaited.delete(run);
            if (awaited.size === 0) void engine.endJump(jump);
          },
        });
      }
      const others = runs.filter((run) => !started.includes(run) || goesByTimeAlone(run));
      engine.beginJump(
        jump,
        others.filter((run) => !awaited.has(run)),
      );
      return true;
    },
  };
}

/** Whether the run is no song, film or group, and takes time: timecode, a Hold or a Fade. */
function goesByTimeAlone({ cue, isGroup }: Run): boolean {
  return !isGroup && !isMediaCue(cue) && getCueTypeRecord(cue).length !== 'nothing';
}

/** Whether the song or film is being readied, and is to join its group. */
function isJoining({ cue, phase, hasBegun, mediaStartTime }: Run): boolean {
  return phase === 'starting' && !hasBegun && mediaStartTime !== null && isMediaCue(cue);
}
