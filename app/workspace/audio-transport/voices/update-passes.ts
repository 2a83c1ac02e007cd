import { errorText } from '../../../morvane-core/error-text';
import type { Needs } from '../../services';
import { getCuePasses, getHeard } from '../../show-model';
import type { FollowSound } from './follow-sound';
import type { LongAudio } from './long-audio';
import type { VoiceRequests } from './voice-requests';
import type { CueVoice } from './voices';

/**
 * Tells the engine what the cue plays now, if that has changed: its points, or its loop was let go.
 */
export type UpdatePasses = (voice: CueVoice) => void;

/** While a point is dragged, the engine hears of it no more often. */
const SHORTEST_UPDATE_MS = 50;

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
    // One that isn't ready yet, or is on its way elsewhere, is asked again when it is there.
    if (!state.begun || state.sought || plan === voice.plan) return;
    const place = await requests.place(voice);
    if (stay.ended || place.through) return;
    const heard = getHeard(voice.passes, voice.heard, place);
    const passes = getCuePasses(active.cue, active, heard);
    Object.assign(voice, { heard, passes, plan, lastPlace: null });
    await requests.move([{ voice, passes, seconds: null }]);
    if (stay.ended) return;
    const seconds = await requests.position(voice);
    if (stay.ended) return;
    services.playback.setMediaSeconds(active, seconds);
    followSound(voice);
    longAudio.follow(voice);
  }

  return update;
}
