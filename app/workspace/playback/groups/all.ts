import {
  type Cue,
  getCueTypeName,
  getDurationSeconds,
  getGroupLoopCount,
  getPlayableGroupChildren,
} from '../../show-model';
import type { Engine } from '../engine';
import { isOverAfter } from '../run/place-in-run';
import { endPhaseAfter, type GroupPlay, type Run } from '../run/run';
import { launchAudio } from './audio-launch';
import { endsByItself, getSecondsLeft } from './child-end';
import { createPasses } from './passes';
import { seekChild, setGroupClock } from './seek';
import { launchVideo } from './video-launch';

/** How long the end of a pass waits for a child that should have ended by its own clock. */
const LONGEST_WAIT_SECONDS = 1;

/** How far the present pass has got. */
type PassState =
  /** Its first children are being readied: its clock stands still. */
  | 'beginning'
  | 'playing'
  /** Its time has passed, and it waits for children that are late. */
  | 'due'
  | 'over';

/**
 * Plays all children together. A pass lasts as long as its longest child; an endless one, or one
 * whose length isn't known, until the last child has ended.
 */
export function playAll(engine: Engine, run: Run): GroupPlay {
  const { show, settings, transport } = engine.services;
  const passes = createPasses(engine, run, playPass);
  /** What begins with the pass: children with a Delay In come later, by their own clocks. */
  let first: readonly Run[] = [];
  let state: PassState = 'beginning';
  /** Null when the pass lasts until the last child has ended. */
  let passSeconds: number | null = null;
  /** Lets go of the sounds that are kept ready for the next pass. */
  let endReservation = () => {};
  run.decks.push({
    stop() {
      state = 'over';
      endReservation();
    },
  });

  function playPass(atSeconds: number): void {
    state = 'beginning';
    run.startAtSeconds = atSeconds;
    run.mediaStartTime = null;
    const started = startChildren(atSeconds);
    first = started.filter(({ phase }) => phase === 'starting');
    keepReady(started.map(({ cue }) => cue));
    launchAudio(engine, run, started);
    launchVideo(engine, run, started);
    if (started.length > 0) run.timers.after(0, beginClock);
    else run.timers.after(0, endPass);
  }

  function startChildren(atSeconds: number): Run[] {
    const how = { parent: run, playedBy: run.playedBy, atSeconds };
    const cues = show.homeOf(run.cue)?.cues ?? [];
    return getPlayableGroupChildren(run.cue, cues)
      .filter((child) => !isOverAfter(child, atSeconds))
      .flatMap((child) => engine.scheduleCue(child, how) ?? []);
  }

  /** The next pass begins with the same sounds, so they stay decoded. */
  function keepReady(cues: readonly Cue[]): void {
    if (settings.document.audio.engine === 'standard') return;
    const endLast = endReservation;
    endReservation = transport.reserveLaunch(cues.filter((cue) => getCueTypeName(cue) === 'audio'));
    endLast();
    transport.scheduleNativeAudioPreparationCandidates('group-pass');
  }

  /** Once all of the first are heard and seen: what it took to ready them isn't played time. */
  function beginClock(): void {
    if (state !== 'beginning' || first.some(({ phase }) => phase === 'starting')) return;
    state = 'playing';
    if (passes.isLastPass()) endReservation();
    // By now the length of each file is known.
    const isEndless = getGroupLoopCount(run.cue) === 0;
    passSeconds = (!isEndless && getDurationSeconds(run.cue)) || null;
    goOnFrom(run.startAtSeconds);
    endWhenDone();
  }

  function goOnFrom(seconds: number): void {
    setGroupClock(engine, run, seconds);
    if (passSeconds !== null) endPhaseAfter(run, (passSeconds - seconds) * 1000, passIsDue);
  }

  function passIsDue(): void {
    state = 'due';
    waitForLate();
    endWhenDone();
  }

  /** For as long as the late ones still take by their own clocks, and a little longer. */
  function waitForLate(): void {
    const getLeft = () =>
      Math.max(0, ...getAwaited().map((child) => getSecondsLeft(engine, child)));
    const wait = (getLeft() + LONGEST_WAIT_SECONDS) * 1000;
    endPhaseAfter(run, wait, () => (getLeft() > 0 ? waitForLate() : endPass()));
  }

  function endWhenDone(): void {
    const isOver =
      passSeconds === null
        ? state === 'playing' && getRunning().length === 0
        : state === 'due' && getAwaited().length === 0;
    if (isOver) endPass();
  }

  function endPass(): void {
    if (state === 'over') return;
    state = 'over';
    run.phaseEnd?.cancel();
    passes.end();
  }

  function getRunning(): Run[] {
    return engine.activeCues().filter(({ parent }) => parent === run);
  }

  /** Children that will end without anybody's help. */
  function getAwaited(): Run[] {
    return getRunning().filter(
      (child) => child.pausedAt === null && endsByItself(child.cue, child),
    );
  }

  return {
    begin: passes.begin,
    skipPasses: passes.skipPasses,
    isLastPass: passes.isLastPass,

    childBegan(child) {
      passes.childBegan(child);
      beginClock();
    },

    childEnded(_child, how) {
      beginClock();
      if (how === 'played' || passSeconds !== null) endWhenDone();
    },

    async seek(seconds) {
      if (state === 'over') return;
      const inPass = Math.min(getDurationSeconds(run.cue) || Number.POSITIVE_INFINITY, seconds);
      if (state === 'beginning') {
        run.startAtSeconds = inPass;
      } else {
        state = 'playing';
        goOnFrom(inPass);
      }
      await Promise.all(getRunning().map((child) => seekChild(engine, child, inPass)));
    },
  };
}
