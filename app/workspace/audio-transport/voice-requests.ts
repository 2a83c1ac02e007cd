import type { NativeStreamStatus } from '../../bridge/requests/audio-devices';
import type { Needs } from '../services';
import type { PreparedSound } from './preparations';
import { assertNativeStatus } from './readiness';
import type { CueVoice } from './voices';

/** What is asked of the engine for a voice. They reject with its reason when it refuses. */
export interface VoiceRequests {
  /** Takes the place of what the voice held, and is silent until `start`. */
  load(voice: CueVoice, sound: PreparedSound): Promise<void>;
  /** Adds frames of the sound; after the last ones the voice ends. */
  append(voice: CueVoice, sound: PreparedSound, part: Part): Promise<void>;
  /** Nothing more follows. */
  close(voice: CueVoice): Promise<void>;
  /** All on one frame, whether they are new or paused. */
  start(voices: readonly CueVoice[]): Promise<void>;
  pause(voice: CueVoice): Promise<void>;
  /** To a second of the media. */
  seek(voice: CueVoice, seconds: number): Promise<void>;
  /** The second of the media that the engine mixes now. */
  position(voice: CueVoice): Promise<number>;
  /** Never rejects: it is gone in any case. */
  destroy(voice: CueVoice): Promise<void>;
}

export interface Part {
  first: number;
  frames: number;
  last: boolean;
}

const NOTHING = new Float32Array(0);

export function createVoiceRequests({ bridge }: Needs<'bridge'>): VoiceRequests {
  const done = async (reply: Promise<NativeStreamStatus>) => assertNativeStatus(await reply);

  return {
    load: (voice, { leaseHandle, sampleRate, channels, frameCount }) =>
      done(
        bridge.nativePlaybackLoadStartupPcmBuffer(
          { leaseHandle, first: 0 },
          sampleRate,
          channels,
          frameCount,
          1,
          voice.id,
          true,
        ),
      ),
    append: (voice, { leaseHandle, sampleRate, channels }, { first, frames, last }) =>
      done(
        bridge.nativePlaybackAppendPcmBuffer(
          { leaseHandle, first },
          sampleRate,
          channels,
          frames,
          1,
          last,
          voice.id,
        ),
      ),
    close: (voice) =>
      done(bridge.nativePlaybackAppendPcmBuffer(NOTHING, 48_000, 2, 0, 1, true, voice.id)),
    start: (voices) => done(bridge.nativePlaybackReleaseVoiceGroup(voices.map(({ id }) => id))),
    pause: (voice) => done(bridge.nativePlaybackPauseVoice(voice.id)),
    seek: (voice, seconds) =>
      done(bridge.nativePlaybackSeekVoice(voice.id, seconds - voice.offsetSeconds)),
    async position(voice) {
      const { offsetSeconds } = voice;
      const reply = await bridge.nativePlaybackGetVoicePosition(voice.id);
      assertNativeStatus(reply);
      return offsetSeconds + (reply.currentTime ?? 0);
    },
    async destroy(voice) {
      await bridge.nativePlaybackDestroyVoice(voice.id);
    },
  };
}
