import type { VoiceEq } from '../../../bridge/requests/voices';
import { getCueProcessorNativePayload } from '../../../morvane-core/sound/processor-effects';
import type { Voice } from '../../audio-transport';
import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';

/** Tells the native engines how a cue's EQ is to sound. */
export interface VoiceEqs {
  /**
   * Brings the cue's voice to its present EQ, and tries again what has failed. Sends nothing that
   * the voice has already. Never rejects: a cue sounds without its EQ rather than not at all.
   */
  apply(active: ActiveCue): Promise<void>;
}

/** A new voice has no EQ. */
const NONE = 'none';

export function createVoiceEqs(services: Needs<'bridge' | 'transport' | 'watchdogLog'>): VoiceEqs {
  /** What each voice was given last, as a text; empty when that has failed. */
  const given = new WeakMap<Voice, string>();

  /** Sends an EQ to a voice. Answers what went wrong; null when nothing did. */
  async function send({ id }: Voice, eq: VoiceEq): Promise<string | null> {
    const { ok, lastError, status } = await services.bridge.nativePlaybackSetVoiceEq(id, eq);
    return ok ? null : lastError || status;
  }

  return {
    async apply(active) {
      const voice = services.transport.getVoice(active);
      if (!voice) return;
      const eq = getCueProcessorNativePayload(active.cue);
      const wanted = eq.enabled && eq.gainDb !== 0 ? JSON.stringify(eq) : NONE;
      if (wanted === (given.get(voice) ?? NONE)) return;
      given.set(voice, wanted);
      const error = await send(voice, eq);
      if (error !== null && given.get(voice) === wanted) given.set(voice, '');
      services.watchdogLog(error === null ? 'processor-eq-applied' : 'processor-eq-apply-failed', {
        cueId: active.cue.id,
        cueNumber: active.cue.number,
        backend: voice.engine,
        voiceId: voice.id,
        payload: eq,
        ...(error !== null && { error }),
      });
    },
  };
}
