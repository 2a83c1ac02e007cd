import { toFrame } from '../../../morvane-core/sound/passes';
import type { Needs } from '../../services';
import type { PreparedSound, WantedSound } from '../preparation/preparations';
import { tellEarlyEnd } from '../unheard';
import type { LongAudio, LongSound } from './long-audio';
import type { VoiceRequests } from './voice-requests';
import type { CueVoice } from './voices';

/** Brings prepared sound into a voice, where it waits at its place, at its levels, for its release. */
export type LoadVoice = (
  voice: CueVoice,
  wanted: WantedSound,
  sound: PreparedSound,
) => Promise<void>;

export function createLoadVoice(
  services: Needs<'mixer' | 'log'>,
  requests: VoiceRequests,
  longAudio: LongAudio,
): LoadVoice {
  return async (voice, wanted, sound) => {
    const { holdings } = voice;
    holdings.check();
    holdings.own(() => {
      voice.gone = requests.destroy(voice);
    });
    const isWhole = !isLong(wanted);
    voice.loaded = true;
    // They are carried out in this order; GO needn't wait for each answer.
    await Promise.all([
      requests.load(voice, sound, isWhole ? 0 : toFrame(wanted.range.startSeconds)),
      isWhole && requests.close(voice),
      requests.setPasses(voice, voice.passes, voice.startSeconds),
      services.mixer.prepareForRelease(voice.active),
    ]);
    holdings.check();
    if (isWhole) tellEarlyEnd(services, voice.active.cue, sound.frameCount);
    else longAudio.feed(voice, wanted);
    // The engine holds the samples itself now.
    sound.release();
  };
}

const isLong = (wanted: WantedSound): wanted is LongSound => wanted.range !== undefined;
