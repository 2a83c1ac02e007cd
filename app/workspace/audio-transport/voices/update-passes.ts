import type { VoicePlace } from '../../../bridge/requests/passes';
import { errorText } from '../../../morvane-core/error-text';
import { enter, type Passes, toFrame } from '../../../morvane-core/sound/passes';
import type { Needs } from '../../services';
import { asPlayed, getCuePasses, getHeard } from '../../show-model';
import { type FollowSound, getSecondsAhead } from './follow-sound';
import type { LongAudio } from './long-audio';
import type { VoiceRequests } from './voice-requests';
import type { CueVoice } from './voices';

/** Tells the engine what the cue plays now, if its points have changed or its loop was let go. */
export type UpdatePasses = (voice: CueVoice) => void;

/** While a point is dragged, the engine hears of it no more often. */
const SHORTEST_UPDATE_MS = 50;
/** An order takes the engine back to what the device can still replace. That is no jump. */
const LONGEST_REPLACED_SECONDS = 0.1;
/** So exactly the song's clock is told after a jump, where the page and the engine aren't busy. */
const EXACTLY_SECONDS = 0.01;

export function createUpdatePasses(
  services: Needs<'clock' | 'playback' | 'watchdogLog'>,
  requests: VoiceRequests,
  longAudio: LongAudio,
  followSound: FollowSound,
): UpdatePasses {
  const { clock } = services;
  const updates = new WeakMap<CueVoice, { isDue: boolean }>();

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

  /** New points count from where the sound stands: repeats that were heard aren't made again. */
  async function send(voice: CueVoice): Promise<void> {
    const { active, stay, state, planNow: plan } = voice;
    // A voice that isn't ready yet, or is on its way elsewhere, is updated when it is there.
    if (!state.begun || state.sought || plan === voice.plan) return;
    const place = await requests.place(voice);
    if (stay.ended || place.through) return;
    const heard = getHeard(voice.passes, voice.heard, place);
    const passes = getCuePasses(asPlayed(active), active, heard);
    // The song's clock has followed the turns up to the last place alone.
    const before = { ...place, turns: (voice.lastPlace ?? place).turns };
    // Whoever follows the sound would take a jump for a device that has stood still.
    voice.endTimer();
    Object.assign(voice, { heard, passes, plan, lastPlace: null });
    try {
      await requests.move([{ voice, passes, seconds: null }]);
      await followJump(voice, before);
    } finally {
      followSound(voice);
    }
    if (!stay.ended) longAudio.follow(voice);
  }

  /**
   * New points may have the sound jump from where it was `before`. Then its own clock goes along, and
   * no other: film, group and timecode play on as they did. An answer may come late, so the engine is
   * asked until one tells exactly enough.
   */
  async function followJump(voice: CueVoice, before: VoicePlace): Promise<void> {
    const { playback } = services;
    const { active, stay, passes } = voice;
    for (let exactly = EXACTLY_SECONDS; !stay.ended; exactly *= 2) {
      const asked = playback.getMediaSeconds(active);
      const place = await requests.place(voice);
      if (stay.ended) return;
      voice.lastPlace = place;
      if (!hasJumped(passes, before, place)) return;
      const answered = playback.getMediaSeconds(active);
      playback.turnBack(active, getSecondsAhead(place.seconds, asked, answered));
      if (answered - asked <= exactly) return;
    }
  }

  return update;
}

function hasJumped(passes: Passes, before: VoicePlace, now: VoicePlace): boolean {
  const frame = toFrame(before.seconds);
  const hasGoneBack = now.seconds < before.seconds - LONGEST_REPLACED_SECONDS;
  return now.turns !== before.turns || enter(passes, frame).frame !== frame || hasGoneBack;
}
