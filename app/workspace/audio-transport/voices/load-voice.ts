import { toFrame } from '../../../morvane-core/sound/passes';
import type { Needs } from '../../services';
import { asPlayed } from '../../show-model';
import type { PreparedSound, WantedSound } from '../preparation/main-decoder';
import { tellEarlyEnd } from '../unheard';
import type { LongAudio } from './long-audio';
import type { VoiceRequests } from './voice-requests';
import type { CueVoice } from './voices';

/**
 * Brings prepared sound into a voice, where it waits at its place, at its levels, until it is to begin.
 * `wanted` is null for a sound that is whole in any case.
 */
export type LoadVoice = (
  voice: CueVoice,
  wanted: WantedSound | null,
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
    const from = toFrame(wanted?.range.startSeconds ?? 0);
    const to = from + sound.frameCount;
    const isToTheEnd = !wanted || sound.frameCount < toFrame(wanted.range.seconds);
    voice.loaded = true;
    // The requests are carried out in this order; GO needn't wait for each answer.
    await Promise.all([
      requests.load(voice, sound, { from, last: isToTheEnd }),
      requests.move([{ voice, passes: voice.passes, seconds: voice.startSeconds }]),
      services.mixer.prepareForRelease(voice.active),
    ]);
    holdings.check();
    if (wanted && (from > 0 || !isToTheEnd)) longAudio.feed(voice, wanted);
    if (isToTheEnd) tellEarlyEnd(services, asPlayed(voice.active), to);
    // The engine holds the samples itself now.
    sound.letGo();
  };
}
