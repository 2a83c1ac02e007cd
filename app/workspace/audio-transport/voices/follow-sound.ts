import type { VoicePlace } from '../../../bridge/requests/passes';
import { errorText } from '../../../morvane-core/error-text';
import { endOfStretch, PASS_RATE, toFrame } from '../../../morvane-core/sound/passes';
import type { Needs } from '../../services';
import { asPlayed, getDurationSeconds } from '../../show-model';
import type { VoiceRequests } from './voice-requests';
import type { CueVoice } from './voices';

/**
 * The engine jumps back at the end of a loop by itself, and its device may stand still for a while.
 * Playback learns here where the sound is by now, and of its end. To be called whenever the sound
 * goes on, from wherever.
 */
export type FollowSound = (voice: CueVoice) => void;

/** The engine is asked once more so long before the end: its clock is not the page's. */
const LOOK_AHEAD_MS = 20;
/** However short a loop is, the engine isn't asked more often where it stands. */
const SHORTEST_PAUSE_MS = 50;
const LONGEST_PAUSE_MS = 1000;
/** An order takes its time on the way to the device, so the clock is made exact right behind it. */
const EXACT_TIMES = 3;
const EXACTLY_SECONDS = 0.01;
const SOON_MS = 100;
/** Later playback's clock may be off by so much: the engine mixes ahead, and answers late. */
const TOLERANCE_SECONDS = 0.04;

export function createFollowSound(
  services: Needs<'clock' | 'playback' | 'watchdogLog'>,
  requests: Pick<VoiceRequests, 'place'>,
): FollowSound {
  const { clock } = services;

  function followSound(voice: CueVoice): void {
    voice.endTimer();
    if (!voice.state.plays || voice.state.sought || voice.stay.ended) return;
    let isFollowed = true;
    let stopWaiting = () => {};
    voice.endTimer = () => {
      isFollowed = false;
      stopWaiting();
    };
    const wait = (ms: number) =>
      new Promise<void>((resolve) => {
        stopWaiting = clock.after(ms, resolve);
      });
    askUntilEnd(voice, () => isFollowed, wait).catch((error) => {
      if (!isFollowed) return;
      services.watchdogLog('native-loop-cycle-end-failed', {
        cueId: voice.active.cue.id,
        error: errorText(error),
      });
      finish(voice);
    });
  }

  async function askUntilEnd(
    voice: CueVoice,
    isFollowed: () => boolean,
    wait: (ms: number) => Promise<void>,
  ): Promise<void> {
    const { playback } = services;
    for (let asked = 1; isFollowed(); asked += 1) {
      const before = playback.getMediaSeconds(voice.active);
      const place = await requests.place(voice);
      if (!isFollowed()) return;
      const pause = pauseUntilTurn(voice, place);
      if (pause === null) return finish(voice);
      const isNew = asked <= EXACT_TIMES;
      correctClock(voice, place, before, isNew ? EXACTLY_SECONDS : TOLERANCE_SECONDS);
      await wait(isNew ? Math.min(SOON_MS, pause) : pause);
    }
  }

  /** `before`: where playback's clock was when the engine was asked for this place. */
  function correctClock(
    voice: CueVoice,
    place: VoicePlace,
    before: number,
    tolerance: number,
  ): void {
    const { playback } = services;
    const { active, lastPlace } = voice;
    voice.lastPlace = place;
    const turns = lastPlace ? place.turns - lastPlace.turns : 0;
    if (lastPlace && turns > 1) {
      // With so short a loop, only the song's own clock is corrected, and none that goes by it.
      playback.setMediaSeconds(active, place.seconds);
      return;
    }
    const wentBack = lastPlace && turns === 1 ? getSecondsBack(voice, lastPlace, place) : 0;
    const now = playback.getMediaSeconds(active);
    const ahead = getSecondsAhead(place.seconds + wentBack, before, now);
    if (wentBack !== 0 || Math.abs(ahead) > tolerance) playback.setClockBack(active, ahead);
    if (wentBack !== 0) playback.turnBack(active, wentBack);
  }

  /** How far the sound went back: from the end of its last stretch to where it went on. */
  function getSecondsBack(
    { passes, active }: CueVoice,
    { stretch }: VoicePlace,
    place: VoicePlace,
  ): number {
    const fileEnd = place.fileEnd ?? getDurationSeconds(asPlayed(active)) * PASS_RATE;
    const to = passes.stretches[place.stretch]?.from ?? 0;
    return (endOfStretch(passes, stretch, fileEnd) - to) / PASS_RATE;
  }

  /**
   * How long until the engine is asked again: shortly before the end, and then at the end. Null when
   * nothing follows.
   */
  function pauseUntilTurn({ passes, active }: CueVoice, place: VoicePlace): number | null {
    if (place.through) return null;
    const fileEnd = place.fileEnd ?? getDurationSeconds(asPlayed(active)) * PASS_RATE;
    const to = endOfStretch(passes, place.stretch, fileEnd);
    const left = Math.max(0, (to / PASS_RATE - place.seconds) * 1000);
    const mayEnd = place.stretch === passes.stretches.length - 1 && passes.again === null;
    if (left === 0 && place.fileEnd === null) {
      // The file is longer than the show says, or its last piece hasn't come in time.
      return mayEnd && !isHeard(place) ? null : SHORTEST_PAUSE_MS;
    }
    const pause = left > 2 * LOOK_AHEAD_MS ? left - LOOK_AHEAD_MS : left + 1;
    return Math.min(LONGEST_PAUSE_MS, mayEnd ? pause : Math.max(SHORTEST_PAUSE_MS, left + 1));
  }

  function finish(voice: CueVoice): void {
    const { active } = voice;
    voice.endTimer();
    // The picture of a film may be longer, and ends the cue.
    if (active.cue.type === 'Video') return;
    services.playback.finishCueWithPostWait(active, `Cue ${active.cue.number} finished`);
  }

  return followSound;
}

/**
 * How far a clock is ahead of the sound, as far as that can be told: the answer where the sound is was
 * given at some moment between the question, `before`, and its arrival, `after`.
 */
export function getSecondsAhead(sound: number, before: number, after: number): number {
  return Math.max(0, before - sound) - Math.max(0, sound - after);
}

function isHeard({ seconds, held }: VoicePlace): boolean {
  const frame = toFrame(seconds);
  return held.some(({ from, to }) => from <= frame && frame < to);
}
