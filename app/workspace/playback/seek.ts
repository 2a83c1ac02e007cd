import { errorText } from '../../morvane-core/error-text';
import { isMediaCue } from '../show-model';
import type { Engine } from './engine';
import { setGroupClock } from './groups/seek';
import { isEnding, isMediaOver } from './run/phase';
import { type PlaceInRun, placeInRun } from './run/place-in-run';
import { type Deck, getActiveBranch, type Jump, type Run } from './run/run';
import { arrive, setOut } from './run/time';

export interface Seek {
  /** Moves the cue, and all that runs in a group, to this second of its card. */
  seekActiveBranch(run: Run, seconds: number): Promise<void>;
  /** Brings the run's clock to this second of its card, and answers what media is to follow. */
  goToSecond(run: Run, seconds: number): Sought[];
  /** Brings the run to this place from wherever it stands, and answers what media is to follow. */
  goToPlace(run: Run, place: PlaceInRun): Sought[];
  /** Moves what is heard and seen in one moment. Until then the time of these runs stands still. */
  seekMedia(sought: readonly Sought[], runs?: readonly Run[]): Promise<void>;
  /** The time of these runs stands still until `endJump`. */
  beginJump(jump: Jump, runs: readonly Run[]): void;
  /** Time goes on, and so does all that isn't a voice. A later jump keeps what it has taken over. */
  endJump(jump: Jump): Promise<void>;
  /** Where the cue's media stands, in seconds; where it will begin until it is heard or seen. */
  getMediaSeconds(run: Run): number;
  /** For whoever plays a cue: its media stands at this second now. */
  setMediaSeconds(run: Run, seconds: number): void;
  /** For whoever plays a cue: its media has gone back by so many seconds, as at the end of a loop. */
  turnBack(run: Run, seconds: number): void;
  /**
   * For whoever plays a cue: its sound is so many seconds behind its clock. What has begun with it
   * stays with the sound.
   */
  setClockBack(run: Run, seconds: number): void;
}

/** A run whose media is to go to this second. */
export interface Sought {
  run: Run;
  seconds: number;
}

export function createSeek(engine: Engine): Seek {
  const { services } = engine;

  function setMediaSeconds(run: Run, seconds: number): void {
    run.mediaStartTime = engine.timeOf(run) - seconds * 1000;
    services.mixer.followMedia(run);
  }

  /** Moves the clock and doesn't set it anew: a busy page would lose time in between. */
  function turnBack(run: Run, seconds: number): void {
    if (run.mediaStartTime === null) return;
    run.mediaStartTime += seconds * 1000;
    services.mixer.followMedia(run);
  }

  function goToSecond(sought: Run, seconds: number): Sought[] {
    const run = engine.getShownRun(sought);
    if (isEnding(run)) return [];
    run.lifecycleStartTime = engine.timeOf(run) - Math.max(0, seconds) * 1000;
    return goToPlace(run, placeInRun(run, seconds));
  }

  function goToPlace(run: Run, { phase, seconds }: PlaceInRun): Sought[] {
    const inMedia = phase === 'playing' ? seconds : 0;
    if (phase === 'delay-out') engine.skipToDelayOut(run, seconds);
    else if (run.phase !== 'delay-in') {
      // The Delay In is over, so the run begins at once, and a group with the first of its rounds.
      if (phase === 'delay-in') run.group?.skipRounds(0);
      return movePlaying(run, inMedia);
    } else if (phase === 'delay-in') engine.waitDelayIn(run, seconds);
    else engine.startCueNow(run, inMedia);
    return [];
  }

  function movePlaying(run: Run, seconds: number): Sought[] {
    if (run.group) return run.group.seek(seconds);
    if (run.phase === 'starting') run.startAtSeconds = seconds;
    if (run.phase !== 'starting' || run.hasBegun) return hasPlace(run) ? [{ run, seconds }] : [];
    if (run.mediaStartTime !== null) setMediaSeconds(run, seconds);
    else if (seconds > 0) engine.joinGroup(run);
    return [];
  }

  async function seekMedia(
    sought: readonly Sought[],
    runs: readonly Run[] = sought.map(({ run }) => run),
  ): Promise<void> {
    if (sought.length === 0) return;
    const jump: Jump = { sought, awaited: new Set(), groups: new Map() };
    beginJump(jump, runs);
    let followed = Promise.resolve();
    const places = sought.map(({ run, seconds }) => ({ active: run, seconds }));
    await services.transport.seek(places, () => {
      followed = endJump(jump);
    });
    await followed;
  }

  function beginJump(jump: Jump, runs: readonly Run[]): void {
    setOut(runs, jump, services.clock.now());
    for (const { run, seconds } of jump.sought) setMediaSeconds(run, seconds);
    for (const { run } of jump.sought) void tellDecks(run, (deck) => deck.leave?.());
  }

  async function endJump(jump: Jump): Promise<void> {
    const arrived = arrive(engine.activeCues(), jump, services.clock.now());
    for (const [group, seconds] of jump.groups) {
      if (group.phase === 'playing' && !group.jump) setGroupClock(engine, group, seconds);
    }
    await tellOthers(jump.sought.filter(({ run }) => arrived.includes(run) && !isMediaOver(run)));
  }

  /** Moves whatever isn't a voice. */
  async function tellOthers(sought: readonly Sought[]): Promise<void> {
    for (const { run, seconds } of sought) {
      if (run.decks.some(({ kind }) => kind === 'picture')) services.video.seek(run, seconds);
    }
    await Promise.all(
      sought.map(({ run, seconds }) => tellDecks(run, (deck) => deck.seek?.(seconds))),
    );
  }

  async function tellDecks(run: Run, tell: (deck: Deck) => void | Promise<void>): Promise<void> {
    try {
      await Promise.all(run.decks.map(tell));
    } catch (error) {
      const details = { cueId: run.id, error: errorText(error) };
      services.watchdogLog('global-playback-seek-failed', details);
    }
  }

  return {
    setMediaSeconds,
    turnBack,
    goToSecond,
    goToPlace,
    seekMedia,
    beginJump,
    endJump,

    getMediaSeconds(run) {
      if (run.mediaStartTime === null) return run.startAtSeconds;
      if (run.player) return run.player.currentTime;
      return ((run.postWaitStartTime ?? engine.timeOf(run)) - run.mediaStartTime) / 1000;
    },

    setClockBack(sound, seconds) {
      for (const run of engine.activeCues()) {
        if (run.goesBy !== sound) continue;
        turnBack(run, seconds);
        services.video.followClock(run);
      }
    },

    async seekActiveBranch(run, seconds) {
      const getBranch = () => getActiveBranch(run, engine.activeCues());
      const sought = goToSecond(run, seconds);
      const waits = engine.awaitFirst(getBranch(), sought);
      if (!waits) await seekMedia(sought, getBranch());
      engine.changed();
    },
  };
}

/** Whether the cue has a place in time: it is heard, seen or waits, and does more than act once. */
function hasPlace({ cue, decks }: Run): boolean {
  return isMediaCue(cue) || decks.some(({ seek }) => seek);
}
