import { placeInLoop } from '../../morvane-core/place-in-loop';
import { getCueLoopRange, getDurationSeconds } from '../show-model';
import type { Engine } from './engine';
import { isMediaOver } from './run/phase';
import { type ReadyMedia, type Run, untilResumed } from './run/run';

/** One that joins others is brought there while they play on, so it never meets them exactly. */
const NEAR_SECONDS = 0.02;

/**
 * Lets readied voices sound and pictures appear in the same moment, once `leader` isn't paused, each
 * from where it is to begin by then. From that moment on the time of their cues passes, and that of
 * `late` ones: these aren't ready yet, and join the others where they are due by then.
 */
export async function beginMedia(
  ready: readonly ReadyMedia[],
  leader: Run,
  engine: Engine,
  late: readonly Run[] = [],
): Promise<void> {
  const { transport, video } = engine.services;
  await untilResumed(leader);
  const there = await bringToPlaces(ready, leader, engine);
  for (const run of there) run.hasBegun = true;
  const heard = transport.begin(there);
  video.begin(there);
  const all = [...there, ...late];
  // The page may be busy, and hear late of what it has ordered.
  for (const run of all) {
    if (run.mediaStartTime === null) engine.setMediaSeconds(run, run.startAtSeconds);
  }
  const goBySound = keepWithSound(all, engine);
  await heard;
  goBySound();
}

/** Answers those that can begin: what joins others may be over by then. */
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

/** One whose time has passed while it was readied is somewhere in its loop by now, or over. */
function joinLoop(run: Run, engine: Engine): void {
  if (run.mediaStartTime === null || isMediaOver(run)) return;
  const seconds = engine.getMediaSeconds(run);
  const loop = getCueLoopRange(run.cue, run);
  if (loop && seconds >= loop.loopOut) {
    engine.setMediaSeconds(run, placeInLoop(seconds, loop));
  } else if (!loop && seconds >= (getDurationSeconds(run.cue) || Number.POSITIVE_INFINITY)) {
    engine.finishCueWithPostWait(run);
  }
}

/**
 * What begins together with a sound goes by the place of that sound: an order takes its time on the
 * way to the device. To be called with the order; the answer, once the sound is heard.
 */
function keepWithSound(runs: readonly Run[], engine: Engine): () => void {
  const starts = runs.map((run) => ({ run, at: engine.getMediaSeconds(run) }));
  const sound = starts.find(({ run }) => run.hasBegun && hasVoice(run));
  return () => {
    if (!sound || runs.some(({ jump }) => jump)) return;
    const played = engine.getMediaSeconds(sound.run) - sound.at;
    for (const { run, at } of starts) if (!hasVoice(run)) engine.setMediaSeconds(run, at + played);
  };
}

function hasVoice({ decks }: Run): boolean {
  return decks.some(({ kind }) => kind === 'voice');
}
