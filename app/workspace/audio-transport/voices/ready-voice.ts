import type { Needs } from '../../services';
import { getCueFilePath } from '../../show-model';
import type { OutputStream } from '../engines/output-stream';
import type { AheadOfGo } from '../preparation/ahead-of-go';
import type { DecodeCache } from '../preparation/decode-cache';
import type { MainDecoder, PreparedSound, WantedSound } from '../preparation/main-decoder';
import { ensureNativeHybridDurationForPreparation } from '../preparation/media-length';
import {
  getNativeAudioHybridPreparationPlan,
  getWantedSounds,
} from '../preparation/whole-or-pieces';
import { tellMissingOutput } from '../unheard';
import type { LoadVoice } from './load-voice';
import type { CueVoice } from './voices';

/** How long the operator waits for sound that nobody has prepared. */
const LONGEST_WAIT_MS = 12_000;

interface Parts {
  stream: OutputStream;
  decoder: MainDecoder;
  decodeCache: DecodeCache;
  loadVoice: LoadVoice;
  aheadOfGo: Pick<AheadOfGo, 'isForcedBounded' | 'isWhole'>;
}

interface Decoded {
  /** Null when the page itself has decoded all of it. */
  wanted: WantedSound | null;
  sound: PreparedSound;
}

/**
 * Has the cue's sound decoded as it is now, from this second of the media on, and loads it into the
 * voice.
 */
export type ReadyVoice = (voice: CueVoice, atSeconds: number) => Promise<void>;

export function createReadyVoice(
  services: Needs<'bridge' | 'show' | 'log' | 'mixer'>,
  parts: Parts,
): ReadyVoice {
  const { bridge } = services;
  const { stream, decoder, decodeCache, loadVoice, aheadOfGo } = parts;

  async function decode(voice: CueVoice, atSeconds: number): Promise<Decoded> {
    const { cue } = voice.active;
    const { holdings } = voice;
    // Only the page can read an address, or a file that it alone has. That takes its time, so on
    // WASAPI the output of a film plays the sound.
    if (!getCueFilePath(cue) && (voice.engine === 'asio' || cue.type === 'Audio')) {
      Object.assign(voice, voice.entryAt(atSeconds));
      const sound = toPreparedSound(await decodeCache.get(cue, stream.sampleRate));
      return { wanted: null, sound };
    }
    await ensureNativeHybridDurationForPreparation(services, cue);
    holdings.check();
    // In and Out are shares of the file's length, which is known by now.
    Object.assign(voice, voice.entryAt(atSeconds));
    const { sampleRate } = stream;
    const plan = getNativeAudioHybridPreparationPlan(
      cue,
      sampleRate,
      aheadOfGo.isForcedBounded(cue),
    );
    const { beginning, whole } = getWantedSounds(cue, plan, voice.startSeconds, voice.stream);
    const wanted = whole && aheadOfGo.isWhole(whole) ? whole : beginning;
    holdings.own(() => void bridge.resetNativeAudioSequentialStream(voice.stream));
    const sound = await decoder.take(wanted, holdings, { timeoutMs: LONGEST_WAIT_MS });
    return { wanted, sound };
  }

  return async (voice, atSeconds) => {
    const { active, holdings } = voice;
    const isFadingOut = () => active.phase === 'stopping';
    const opening = stream.join(active.lockedAudioOutputDeviceId, holdings, isFadingOut);
    let [decoded] = await Promise.all([decode(voice, atSeconds), opening]);
    if (decoded.sound.sampleRate !== stream.sampleRate) {
      // The sound was decoded for the device that the stream has left.
      decoded.sound.letGo();
      decoded = await decode(voice, atSeconds);
    }
    if (stream.device) tellMissingOutput(services, active.cue, stream.device);
    const { wanted, sound } = decoded;
    await loadVoice(voice, wanted, sound);
  };
}

function toPreparedSound(sound: Awaited<ReturnType<DecodeCache['get']>>): PreparedSound {
  const { buffer, sampleRate, channels, frameCount } = sound;
  return {
    sampleRate,
    channels,
    frameCount,
    pcmFrom: (first) => buffer.subarray(first * channels),
    read: async (first, count) => buffer.subarray(first * channels, (first + count) * channels),
    letGo() {},
  };
}
