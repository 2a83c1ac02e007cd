import type { Needs } from '../services';
import type { Cue } from '../show-model';
import { ensureNativeHybridDurationForPreparation } from './media-length';
import { getNativeAudioHybridPreparationPlan, getWantedSound } from './preparation-plan';
import type { Preparations } from './preparations';
import type { StartVoice } from './start-voice';
import type { OutputStream } from './stream';
import type { CueVoice } from './voices';

/** How long the operator waits for a whole file that nobody has prepared. */
const WHOLE_FILE_TIMEOUT_MS = 12_000;

interface Parts {
  stream: OutputStream;
  preparations: Preparations;
  startVoice: StartVoice;
  /** The cue starts with too many others to be held whole. */
  isForcedBounded(cue: Cue): boolean;
}

/** Has the cue's sound decoded as it is now, and brings it into the voice. */
export function createDispatch(services: Needs<'bridge' | 'show'>, parts: Parts) {
  const { bridge } = services;
  const { stream, preparations, startVoice, isForcedBounded } = parts;

  return async (voice: CueVoice, atSeconds: number): Promise<void> => {
    const { cue, lockedAudioOutputDeviceId } = voice.active;
    const { holdings } = voice;
    const opening = stream.join(lockedAudioOutputDeviceId, holdings);
    const decoding = async () => {
      await ensureNativeHybridDurationForPreparation(services, cue);
      holdings.check();
      const { sampleRate } = stream;
      const plan = getNativeAudioHybridPreparationPlan(cue, sampleRate, isForcedBounded(cue));
      const wanted = getWantedSound(cue, plan, atSeconds, voice.stream);
      if (wanted.range)
        holdings.own(() => void bridge.resetNativeAudioSequentialStream(voice.stream));
      return {
        wanted,
        sound: await preparations.take(wanted, holdings, { timeoutMs: WHOLE_FILE_TIMEOUT_MS }),
      };
    };
    const [{ wanted, sound }] = await Promise.all([decoding(), opening]);
    await startVoice(voice, wanted, sound, wanted.range?.startSeconds ?? atSeconds);
  };
}

export type Dispatch = ReturnType<typeof createDispatch>;
