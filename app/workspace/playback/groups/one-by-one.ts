import { type Cue, getDirectChildren, getGroupPlaybackMode, isPlayableCue } from '../../show-model';
import type { Engine } from '../engine';
import { endPhaseAfter, type GroupPlay, type Run } from '../run/run';
import { createRounds } from './rounds';
import { seekChild, setGroupClock } from './seek';

/** In which order a group plays its children. Each function gets those that the group holds now. */
export interface Order {
  /** A new round begins. */
  begin(children: readonly Cue[]): void;
  /** What plays next; nothing when the round is over. */
  next(children: readonly Cue[]): Cue | undefined;
  /** This child has its turn now. */
  take(child: Cue, children: readonly Cue[]): void;
  /** What plays at this second of a round, and where in it, when that can be told beforehand. */
  find?(seconds: number): { child: Cue; at: number } | null;
  /** A group that was let go ends with the child that plays, not with the round. */
  stopsWhenReleased?: true;
}

/** Plays the children of a group one after the other, each when the one before has had its turn. */
export function playOneByOne(engine: Engine, run: Run, order: Order): GroupPlay {
  const { show, transport, watchdogLog } = engine.services;
  let current: Run | null = null;
  const getChildren = () => getDirectChildren(run.cue, show.homeOf(run.cue)?.cues ?? []);
  const rounds = createRounds(engine, run, (atSeconds) => {
    order.begin(getChildren());
    const place = atSeconds > 0 ? order.find?.(atSeconds) : null;
    if (place) play(place.child, place.at);
    else advance();
  });

  function advance(): void {
    const isOver = order.stopsWhenReleased && run.loopReleased;
    const next = isOver ? undefined : order.next(getChildren());
    if (next) play(next);
    else rounds.end();
  }

  function play(child: Cue, atSeconds = 0): void {
    // A seek takes the place of the child or round that was to begin next.
    run.phaseEnd?.cancel();
    order.take(child, getChildren());
    current = engine.scheduleCue(child, {
      parent: run,
      start: run.start,
      playedBy: run.playedBy,
      startPaused: run.pausedAt !== null,
      ...(atSeconds > 0 && { atSeconds }),
    });
    transport.scheduleNativeAudioPreparationCandidates('group-advance');
    const mode = getGroupPlaybackMode(run.cue).toLowerCase();
    watchdogLog(`group-${mode}-runtime-advance`, {
      groupActiveId: run.id,
      groupCueNumber: run.cue.number,
      childCueNumber: child.number,
      atSeconds,
    });
    // A child that was refused has had its turn.
    if (!current) endPhaseAfter(run, 0, advance);
  }

  return {
    begin: rounds.begin,
    skipRounds: rounds.skipRounds,
    isLastRound: rounds.isLastRound,

    childEnded(child, how) {
      if (child === current && how === 'played') advance();
    },

    seek(inPass) {
      const place = order.find?.(inPass);
      if (!place) return [];
      setGroupClock(engine, run, inPass);
      if (current?.cue === place.child && canMove(current)) {
        return seekChild(engine, current, place.at);
      }
      if (current) engine.stopActiveCue(current, { reason: 'playlist-seek-transition' });
      play(place.child, place.at);
      return [];
    },

    getWindow() {
      const children = getChildren();
      const beginsAnew = order.find && !rounds.isLastRound();
      const next = order.next(children) ?? (beginsAnew ? children.find(isPlayableCue) : null);
      return { current: current?.cue ?? null, next: next ?? null };
    },
  };
}

/** Whether a jump can still move the run: its media isn't over. */
function canMove({ phase }: Run): boolean {
  return phase === 'delay-in' || phase === 'starting' || phase === 'playing';
}
