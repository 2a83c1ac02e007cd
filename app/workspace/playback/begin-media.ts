import { placeInLoop } from '../../morvane-core/place-in-loop';
import { asPlayed, getCueLoopRange, getDurationSeconds } from '../show-model';
import type { Engine } from './engine';
import { isMediaOver } from './run/phase';
import { type ReadyMedia, type Run, untilResumed } from './run/run';
import { goOn, standStill } from './run/time';

/**
 * A film that joins running songs is brought to their place while they play on, so it never meets
 * them exactly.
 */
const NEAR_SECONDS = 0.02;

/**
 * Lets readied voices sound and pictures appear in the same moment, once the time of `leader`
 * passes, each from where it is to begin by then. From that moment on the time of their cues
 * passes, and that of `late` ones: these aren't ready yet, and join the others where they are due
 * by then.
 */
export async function beginMedia(
  ready: readonly ReadyMedia[],
  leader: Run,
  engine: Engine,
  late: readonly Run[] = [],
): Promise<void> {
  const { clock, transport, video } = engine.services;
  engine.endWaitFor(ready.map(({ run }) => run));
  await untilResumed(leader);
  const there = await bringToPlaces(ready, leader, engine);
  for (const run of there) run.hasBegun = true;
  const all = [...there, ...late];
  // The page may be held up between its orders. All clocks begin in one moment nevertheless.
  const begunAt = clock.now();
  for (const run of all) standStill(run, begunAt);
  // Pictures ask for `goesBy` when they begin.
  const sound = there.find(hasVoice) ?? null;
  for (const run of late) run.goesBy = sound;
  for (const run of there) run.goesBy = hasVoice(run) ? run : (sound ?? run.goesBy);
  const heard = transport.begin(there);
  video.begin(there);
  for (const run of all) {
    if (run.mediaStartTime === null) engine.setMediaSeconds(run, run.startAtSeconds);
    goOn(run, begunAt);
  }
  await heard;
}

/** Answers the runs that can begin: a film that joins others may be over by then. */
async function bringToPlaces(
  ready: readonly ReadyMedia[],
  leader: Run,
  engine: Engine,
): Promise<Run[]> {
  const { transport, video } = engine.services;
  // On a busy machine each move takes so long that the next one would be due at once.
  for (let near = NEAR_SECONDS; ; near *= 2) {
    for (const { run } of ready) joinLoop(run, engine);
    const coming = ready.filter(({ run }) => !isMediaOver(run));
    const moved = coming.filter((media) => isElsewhere(media, near, engine));
    if (moved.length === 0) return coming.map(({ run }) => run);
    for (const media of moved) {
      media.at = engine.getMediaSeconds(media.run);
      video.seek(media.run, media.at);
    }
    await transport.seek(moved.map(({ run, at }) => ({ active: run, seconds: at })));
    await untilResumed(leader);
  }
}

function isElsewhere({ run, at }: ReadyMedia, near: number, engine: Engine): boolean {
  const distance = Math.abs(engine.getMediaSeconds(run) - at);
  return run.mediaStartTime === null ? distance > 0 : distance > near;
}

/** A film whose time has passed while it was readied is somewhere in its loop by now, or over. */
function joinLoop(run: Run, engine: Engine): void {
  if (run.mediaStartTime === null || isMediaOver(run)) return;
  const seconds = engine.getMediaSeconds(run);
  const loop = getCueLoopRange(asPlayed(run), run);
  if (loop && seconds >= loop.loopOut) {
    engine.setMediaSeconds(run, placeInLoop(seconds, loop));
  } else if (!loop && seconds >= (getDurationSeconds(asPlayed(run)) || Number.POSITIVE_INFINITY)) {
    engine.finishCueWithPostWait(run);
  }
}

function hasVoice({ decks }: Run): boolean {
  return decks.some(({ kind }) => kind === 'voice');
}
