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
   * A jump that has left nothing to be heard or seen waits for the first song or film that is still
   * being readied, so that this begins where the jump has led. Until then time stands still for
   * lights, timecode and cards. False when there is nothing to wait for. `sought` is what plays.
   */
  awaitFirst(runs: readonly Run[], sought: readonly Sought[]): boolean;
  /** These songs and films are ready: a jump that waits for one of them is over. */
  endWaitFor(ready: readonly Run[]): void;
}

export function createJoinGroup(engine: Engine): JoinGroup {
  /** Songs and films that only wait for the end of a pause. No jump has to wait for them. */
  const areReady = new WeakSet<Run>();
  const isAwaited = (run: Run) => isBeingReadied(run) && !areReady.has(run);

  /** Time goes on. What isn't ready yet joins the others where it is due by then. */
  function end(jump: Jump, ready: readonly Run[] = []): void {
    const isOver = !engine.activeCues().some((run) => run.jump === jump);
    if (isOver) return;
    for (const run of jump.awaited) {
      if (!ready.includes(run)) engine.setMediaSeconds(run, run.startAtSeconds);
    }
    void engine.endJump(jump);
  }

  return {
    endWaitFor(ready) {
      for (const run of ready) areReady.add(run);
      const jumps = new Set(engine.activeCues().map(({ jump }) => jump));
      for (const jump of jumps) {
        if (jump && ready.some((run) => jump.awaited.has(run))) end(jump, ready);
      }
    },

    joinGroup(run) {
      for (let group = run.parent; group; group = group.parent) {
        if (group.mediaStartTime === null || getGroupPlaybackMode(asPlayed(group)) !== 'All')
          continue;
        engine.setMediaSeconds(run, run.startAtSeconds);
        run.goesBy = group.goesBy;
        return;
      }
    },

    awaitFirst(runs, sought) {
      const awaited = new Set(runs.filter(isAwaited));
      if (awaited.size === 0 || sought.some(({ run }) => isMediaCue(run.cue))) return false;
      // What begins together needs the time of its group for that.
      const leaders = new Set([...awaited].map(({ launch }) => launch?.group));
      const groups = runs.filter((run) => leaders.has(run) && run.mediaStartTime !== null);
      const places = groups.map((group) => [group, engine.getMediaSeconds(group)] as const);
      const jump: Jump = { sought, awaited, groups: new Map(places) };
      for (const run of awaited) {
        run.mediaStartTime = null;
        run.timers.after(LONGEST_WAIT_MS, () => end(jump));
        run.decks.push({
          stop() {
            awaited.delete(run);
            if (awaited.size === 0) end(jump);
          },
        });
      }
      const others = runs.filter((run) => !awaited.has(run) && !leaders.has(run));
      engine.beginJump(
        jump,
        others.filter((run) => !isActing(run)),
      );
      return true;
    },
  };
}

/** Whether the cue takes no time and acts right now, as the light of a song does. */
function isActing({ cue, phase }: Run): boolean {
  return phase === 'starting' && getCueTypeRecord(cue).length === 'nothing';
}

/** Whether the song or film will begin once it is ready. */
function isBeingReadied({ cue, phase, hasBegun }: Run): boolean {
  return phase === 'starting' && !hasBegun && isMediaCue(cue);
}
