import type { PausableTimers } from '../../../morvane-core/pausable-timers';
import type { Cue } from '../../show-model';
import type { Advance } from '../next-go';
import type { Sought } from '../seek';
import type { ActiveCue, Phase } from './active-cue';
import { isMediaOver } from './phase';

type Changeable<Record> = { -readonly [Field in keyof Record]: Record[Field] };

/** A running cue as playback itself sees it: every `ActiveCue` is one. */
export interface Run extends Omit<Changeable<ActiveCue>, 'id' | 'cue' | 'parent' | 'phase'> {
  readonly id: number;
  readonly cue: Cue;
  /** Moved on by `moveToPhase` alone. */
  readonly phase: Phase;
  readonly parent: Run | null;
  /**
   * All that is to happen later goes through these: they stand still while the run is paused, and
   * are dropped when it ends.
   */
  readonly timers: PausableTimers;
  /**
   * Since when its time stands still: it is paused, or on its way to another place. `time.ts` alone
   * changes it.
   */
  stoodStillAt: number | null;
  /** It was paused by itself, not with all that ran. */
  isHeld: boolean;
  /** The sound that its time goes by: its own, or one that it has begun with. */
  goesBy: Run | null;
  /** Its last jump, until its sound has followed. */
  jump: object | null;
  /** What ends the present phase by time alone. */
  phaseEnd: { cancel: () => void } | null;
  /** What it is heard and seen through. Whoever starts one adds it before it begins to exist. */
  readonly decks: Deck[];
  /** Where its media will begin, or has begun, in seconds. */
  startAtSeconds: number;
  /** Its media was told to begin. Until then a jump only changes where it will. */
  hasBegun: boolean;
  /** The Play cues that led to it, one started by the other. */
  readonly playedBy: readonly Cue[];
  /** What started it, as a timecode does, and what that was started by. It doesn't stop these. */
  readonly ledBy: readonly Cue[];
  /** The operator's GO that started it or led to it, or came later and passed over it. */
  advance: Advance | null;
  /** When it was started, by the clock, whatever has paused or moved it since. */
  readonly startedAt: number;
  /** What it starts together with, in the same moment. Its start asks after a first wait. */
  launch: Launch | null;
  /** Of a group, once it plays: how it goes through what it holds. */
  group: GroupPlay | null;
  /** Of a group that plays: its present round. */
  round: Round | null;
}

export interface Round {
  /** Moves on by the length of each pause, like the other times of a run. */
  beganAt: number;
  /** The most that has come of what the group holds, at any depth. */
  turn: Turn | null;
}

/**
 * What came of a cue that was neither refused nor failed: it was heard or seen, acted or was passed
 * over by a jump; or it was done, or stopped, without any of that.
 */
type Turn = 'played' | 'in vain';

export interface GroupPlay {
  /** Plays from this second of its whole run on, Delay In aside. */
  begin(atSeconds: number): void;
  /** A child is heard or seen now, or acts. */
  childBegan?(): void;
  childEnded(child: Run, how: ChildEnd): void;
  /** No other round comes after the present one. */
  isLastRound(): boolean;
  /** Goes to this second of the present round, and answers what media is to follow. */
  seek(seconds: number): Sought[];
  /** Goes to the round that this second of its whole run lies in, and tells where in the round. */
  skipRounds(seconds: number): number;
  /** What it plays, and what comes then, as far as it goes one by one. */
  getWindow?(): { current: Cue | null; next: Cue | null };
}

/** `stopped`: somebody asked for it. Whatever else ended the child, it has had its turn. */
export type ChildEnd = 'played' | 'stopped';

/** What plays a cue: a voice, a picture, the page's player, or mere time. */
export interface Deck {
  /**
   * Voices and pictures are paused, resumed and moved together with those of other runs, so `pause.ts`
   * and `seek.ts` tell them. The others hear it by the functions here.
   */
  kind?: 'voice' | 'picture';
  /** Rejects when it can't be paused; then the cue runs on. */
  pause?(): void | Promise<void>;
  resume?(): void | Promise<void>;
  /** It is on its way to another place. What would go on meanwhile stands still until `seek`. */
  leave?(): void | Promise<void>;
  /** Moves it to this second of the media; a paused one stays paused. */
  seek?(seconds: number): void | Promise<void>;
  /** The loop of the cue was let go. */
  releaseLoop?(): void;
  /** Ends it and gives back all that it held, also when it isn't ready yet. */
  stop?(): void | Promise<void>;
}

/** Media that begin in the same moment. */
export interface Launch {
  /**
   * Sounds don't wait for pictures here: a film joins as soon as its sound is ready, and appears once
   * its picture is.
   */
  readonly picturesFollow: boolean;
  /** This one is ready. Resolves when all may begin, or have. */
  join(ready: ReadyMedia): Promise<void>;
  /** The others don't wait for this one any longer. */
  leave(run: Run): void;
}

export interface ReadyMedia {
  readonly run: Run;
  /** The second at which it waits to be heard or seen. */
  at: number;
  /** Settles once its picture can be shown, or never will be. */
  readonly picture?: Promise<void>;
}

/** What went wrong with a cue, in the words that the operator reads. */
export class CueError extends Error {}

/**
 * Waits for `work`, then goes on only if the run does. Every wait of every start goes through it:
 * what it throws for a run that was stopped, or sought past its media, is heard by nobody.
 */
export async function during<Result>(run: Run, work: Result | Promise<Result>): Promise<Result> {
  const result = await work;
  insistOnRunning(run);
  return result;
}

/** Right before something begins to play: it may have been stopped since the last wait told. */
export function insistOnRunning(run: Run): void {
  if (isMediaOver(run)) throw new CueError('It was stopped.');
}

/**
 * Waits until its time goes on, after a pause or a jump: whatever is ready to be heard or seen asks
 * this first.
 */
export async function untilResumed(run: Run): Promise<void> {
  while (run.stoodStillAt !== null) {
    await during(run, new Promise<void>((resume) => run.timers.after(0, resume)));
  }
}

/** Tells the groups around it what came of a cue. */
export function noteTurn({ parent }: Run, turn: Turn): void {
  for (let group = parent; group; group = group.parent) {
    if (group.round && group.round.turn !== 'played') group.round.turn = turn;
  }
}

/** Ends the present phase after so long, whatever was said before. */
export function endPhaseAfter(run: Run, ms: number, next: () => void): void {
  run.phaseEnd?.cancel();
  run.phaseEnd = { cancel: run.timers.after(ms, next) };
}

/** The run, and all that it started, directly or not, in the order in which they started. */
export function getActiveBranch(root: Run, runs: readonly Run[]): Run[] {
  const branch = new Set([root]);
  // A child always starts after its group.
  for (const run of runs) if (run.parent && branch.has(run.parent)) branch.add(run);
  return [...branch];
}
