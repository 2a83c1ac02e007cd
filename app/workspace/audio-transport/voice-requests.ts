import type { NativeStreamStatus } from '../../bridge/requests/audio-devices';
import type { VoicePosition } from '../../bridge/requests/voices';
import type { Needs } from '../services';
import type { Voice } from './index';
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

/** The same for one engine. Positions are seconds of the sound that the voice holds. */
interface EngineRequests {
  load(id: number, sound: PreparedSound): Promise<NativeStreamStatus>;
  append(id: number, sound: PreparedSound, part: Part): Promise<NativeStreamStatus>;
  close(id: number): Promise<NativeStreamStatus>;
  start(ids: readonly number[]): Promise<NativeStreamStatus>;
  pause(id: number): Promise<NativeStreamStatus>;
  seek(id: number, seconds: number): Promise<NativeStreamStatus>;
  position(id: number): Promise<VoicePosition>;
  destroy(id: number): Promise<NativeStreamStatus>;
}

const NOTHING = new Float32Array(0);

export function createVoiceRequests({ bridge }: Needs<'bridge'>): VoiceRequests {
  const engines: Record<Voice['engine'], EngineRequests> = {
    wasapi: wasapiRequests(bridge),
    asio: asioRequests(bridge),
  };
  const done = async (reply: Promise<NativeStreamStatus>) => assertNativeStatus(await reply);

  return {
    load: ({ engine, id }, sound) => done(engines[engine].load(id, sound)),
    append: ({ engine, id }, sound, part) => done(engines[engine].append(id, sound, part)),
    close: ({ engine, id }) => done(engines[engine].close(id)),
    async start(voices) {
      const [first] = voices;
      // All sound in one stream, which belongs to one engine.
      if (first) await done(engines[first.engine].start(voices.map(({ id }) => id)));
    },
    pause: ({ engine, id }) => done(engines[engine].pause(id)),
    seek: ({ engine, id, offsetSeconds }, seconds) =>
      done(engines[engine].seek(id, seconds - offsetSeconds)),
    async position({ engine, id, offsetSeconds }) {
      const reply = await engines[engine].position(id);
      assertNativeStatus(reply);
      return offsetSeconds + (reply.currentTime ?? 0);
    },
    async destroy({ engine, id }) {
      await engines[engine].destroy(id);
    },
  };
}

function wasapiRequests(bridge: Needs<'bridge'>['bridge']): EngineRequests {
  return {
    load: (id, { pcmFrom, sampleRate, channels, frameCount }) =>
      bridge.nativePlaybackLoadStartupPcmBuffer(
        pcmFrom(0),
        sampleRate,
        channels,
        frameCount,
        1,
        id,
        true,
      ),
    append: (id, { pcmFrom, sampleRate, channels }, { first, frames, last }) =>
      bridge.nativePlaybackAppendPcmBuffer(
        pcmFrom(first),
        sampleRate,
        channels,
        frames,
        1,
        last,
        id,
      ),
    close: (id) => bridge.nativePlaybackAppendPcmBuffer(NOTHING, 48_000, 2, 0, 1, true, id),
    start: bridge.nativePlaybackReleaseVoiceGroup,
    pause: bridge.nativePlaybackPauseVoice,
    seek: bridge.nativePlaybackSeekVoice,
    position: bridge.nativePlaybackGetVoicePosition,
    destroy: bridge.nativePlaybackDestroyVoice,
  };
}

/** Here voices go by texts, and sound is at the stream's rate. */
function asioRequests(bridge: Needs<'bridge'>['bridge']): EngineRequests {
  return {
    load: (id, { pcmFrom, channels }) =>
      bridge.enqueueAsioCueAudio(pcmFrom(0), channels, String(id), true, false),
    append: (id, { pcmFrom, channels }, { first, last }) =>
      bridge.appendAsioCueAudio(pcmFrom(first), channels, String(id), last),
    close: (id) => bridge.appendAsioCueAudio(NOTHING, 2, String(id), true),
    start: (ids) => bridge.releaseAsioVoiceGroup(ids.map(String)),
    pause: (id) => bridge.pauseAsioCueAudio(String(id)),
    seek: (id, seconds) => bridge.seekAsioCueAudio(String(id), seconds),
    position: (id) => bridge.getAsioCueAudioPosition(String(id)),
    destroy: (id) => bridge.removeAsioCueAudio(String(id)),
  };
}
