import type { Needs } from '../services';
import type { LongAudio, LongSound } from './long-audio';
import type { PreparedSound, WantedSound } from './preparations';
import type { VoiceRequests } from './voice-requests';
import type { CueVoice } from './voices';

/**
 * Brings prepared sound into a voice, where it waits at this second of its media, at its levels,
 * for its release.
 */
export type StartVoice = (
  voice: CueVoice,
  wanted: WantedSound,
  sound: PreparedSound,
  atSeconds: number,
) => Promise<void>;

export function createStartVoice(
  services: Needs<'mixer'>,
  requests: VoiceRequests,
  longAudio: LongAudio,
): StartVoice {
  return async (voice, wanted, sound, atSeconds) => {
    const { holdings } = voice;
    voice.startSeconds = atSeconds;
    holdings.check();
    holdings.own(() => {
      voice.gone = requests.destroy(voice);
    });
    if (isLong(wanted)) voice.offsetSeconds = wanted.range.startSeconds;
    else voice.endSeconds = sound.frameCount / sound.sampleRate;
    // They are carried out in this order; GO needn't wait for each answer.
    await Promise.all([
      requests.load(voice, sound),
      isLong(wanted) ? longAudio.feed(voice, wanted, sound) : requests.close(voice),
      !isLong(wanted) && atSeconds > 0 && requests.seek(voice, atSeconds),
      services.mixer.prepareForRelease(voice.active),
    ]);
    holdings.check();
    // The engine holds the samples itself now.
    sound.release();
  };
}

const isLong = (wanted: WantedSound): wanted is LongSound => wanted.range !== undefined;
