import type { VoicePlace } from '../../../bridge/requests/passes';
import { errorText } from '../../../morvane-core/error-text';
import { endOfStretch, PASS_RATE, toFrame } from '../../../morvane-core/sound/passes';
import type { Needs } from '../../services';
import { getCuePasses, getDurationSeconds, getHeard } from '../../show-model';
import type { LongAudio } from './long-audio';
import type { VoiceRequests } from './voice-requests';
import type { CueVoice } from './voices';

/**
 * The engine jumps back at the end of a loop by itself. Here it learns of changed points and
 * released loops, and playback learns of each jump and of the end of the sound.
 */
export interface Cycle {
  /** To be called whenever the sound goes on, from wherever. */
  arm(voice: CueVoice): void;
  /** What the cue plays may have changed: its points, or its loop was let go. */
  update(voice: CueVoice): void;
}

/** The engine is asked once more so long before the end: its clock is not the page's. */
const LOOK_AHEAD_MS = 20;
/** However short a loop is, the engine isn't asked more often where it stands. */
const SHORTEST_PAUSE_MS = 50;
const LONGEST_PAUSE_MS = 60_000;
/** A voice that stands still so long has ended, or its device has. */
const STANDSTILL_MS = 1000;
/** While a point is dragged, the engine hears of it no more often. */
const SHORTEST_UPDATE_MS = 50;

export function createCycle(
  services: Needs<'clock' | 'playback' | 'show' | 'watchdogLog'>,
  requests: VoiceRequests,
  longAudio: LongAudio,
): Cycle {
  const { clock } = services;
  const updates = new WeakMap<CueVoice, { isDue: boolean }>();

  function arm(voice: CueVoice): void {
    voice.endTimer();
    if (!voice.state.plays || voice.state.sought || voice.stay.ended) return;
    let isArmed = true;
    let stopWaiting = () => {};
    voice.endTimer = () => {
      isArmed = false;
      stopWaiting();
    };
    const wait = (ms: number) =>
      new Promise<void>((resolve) => {
        stopWaiting = clock.after(ms, resolve);
      });
    follow(voice, () => isArmed, wait).catch((error) => {
      if (!isArmed) return;
      services.watchdogLog('native-loop-cycle-end-failed', {
        cueId: voice.active.cue.id,
        error: errorText(error),
      });
      finish(voice);
    });
  }

  async function follow(
    voice: CueVoice,
    isArmed: () => boolean,
    wait: (ms: number) => Promise<void>,
  ): Promise<void> {
    let last: VoicePlace | null = null;
    let movedAt = clock.now();
    while (isArmed()) {
      const place = await requests.place(voice);
      if (!isArmed()) return;
      if (last && place.turns !== last.turns) {
        services.playback.setMediaSeconds(voice.active, place.seconds);
      }
      const hasMoved = place.seconds !== last?.seconds || place.turns !== last.turns;
      if (hasMoved || waitsForSound(place)) movedAt = clock.now();
      if (place.through || clock.now() - movedAt >= STANDSTILL_MS) return finish(voice);
      last = place;
      await wait(pauseUntilTurn(voice, place));
    }
  }

  /** How long until the engine is asked again: shortly before the end, and then at the end. */
  function pauseUntilTurn({ passes, active }: CueVoice, place: VoicePlace): number {
    const fileEnd = place.fileEnd ?? getDurationSeconds(active.cue) * PASS_RATE;
    const to = endOfStretch(passes, place.stretch, fileEnd);
    const left = Math.max(0, (to / PASS_RATE - place.seconds) * 1000);
    // The file is longer than the show says.
    if (left === 0 && place.fileEnd === null) return SHORTEST_PAUSE_MS;
    const mayEnd = place.stretch === passes.stretches.length - 1 && passes.again === null;
    const pause = left > 2 * LOOK_AHEAD_MS ? left - LOOK_AHEAD_MS : left + 1;
    return Math.min(LONGEST_PAUSE_MS, mayEnd ? pause : Math.max(SHORTEST_PAUSE_MS, left + 1));
  }

  function finish(voice: CueVoice): void {
    const { active } = voice;
    voice.endTimer();
    // The picture may be longer, and ends its cue.
    if (active.cue.type === 'Video') return;
    services.playback.finishCueWithPostWait(active, `Cue ${active.cue.number} finished`);
  }

  /** New points count from where the sound stands: repeats that were heard aren't made again. */
  async function update(voice: CueVoice): Promise<void> {
    const running = updates.get(voice);
    if (running) {
      running.isDue = true;
      return;
    }
    const own = { isDue: true };
    updates.set(voice, own);
    while (own.isDue && !voice.holdings.ended) {
      own.isDue = false;
      await send(voice).catch((error) =>
        services.watchdogLog('native-passes-update-failed', {
          cueId: voice.active.cue.id,
          error: errorText(error),
        }),
      );
      await new Promise<void>((resolve) => clock.after(SHORTEST_UPDATE_MS, resolve));
    }
    updates.delete(voice);
  }

  async function send(voice: CueVoice): Promise<void> {
    const { active, stay, state, planNow: plan } = voice;
    // One that isn't ready yet, or is on its way elsewhere, is asked again when it is there.
    if (!state.released || state.sought || plan === voice.plan) return;
    const place = await requests.place(voice);
    if (stay.ended || place.through) return;
    const heard = getHeard(voice.passes, voice.heard, place);
    const passes = getCuePasses(active.cue, active, heard);
    Object.assign(voice, { heard, passes, plan });
    await requests.setPasses(voice, passes, null);
    if (stay.ended) return;
    services.playback.setMediaSeconds(active, await requests.position(voice));
    arm(voice);
    longAudio.follow(voice);
  }

  return { arm, update };
}

/** The sound at which it stands is still being decoded. */
function waitsForSound({ seconds, held, fileEnd }: VoicePlace): boolean {
  const frame = toFrame(seconds);
  const isThere = held.some(({ from, to }) => from <= frame && frame < to);
  return !isThere && frame < (fileEnd ?? Number.POSITIVE_INFINITY);
}
