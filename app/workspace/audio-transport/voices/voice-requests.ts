import type { Result } from '../../../bridge/request';
import type { NativeStreamStatus } from '../../../bridge/requests/audio-devices';
import type { Passes, VoicePlace } from '../../../bridge/requests/passes';
import type { VoiceMove, VoicePosition } from '../../../bridge/requests/voices';
import type { Needs } from '../../services';
import type { Voice } from '..';
import { assertNativeStatus } from '../engines/readiness';
import type { PreparedSound } from '../preparation/preparations';
import type { CueVoice } from './voices';

/** What is asked of the engine for a voice. They reject with its reason when it refuses. */
export interface VoiceRequests {
  /** Takes the place of what the voice held, and is silent until `start`. */
  load(voice: CueVoice, sound: PreparedSound, fromFrame: number): Promise<void>;
  /** Adds more of the file. */
  append(voice: CueVoice, sound: PreparedSound, piece: Piece): Promise<void>;
  /** The file ends here, or else behind what came last. */
  close(voice: CueVoice, atFrame?: number): Promise<void>;
  /** All on one frame, whether they are new or paused. */
  start(voices: readonly CueVoice[]): Promise<void>;
  /** All on one frame. */
  pause(voices: readonly CueVoice[]): Promise<void>;
  /** All on one frame, each to its own place. */
  move(moves: readonly Move[]): Promise<void>;
  /** How far the voice has got, and what it holds. */
  place(voice: CueVoice): Promise<VoicePlace>;
  /** The second of the media that the engine mixes now. */
  position(voice: CueVoice): Promise<number>;
  /** Never rejects: it is gone in any case. */
  destroy(voice: CueVoice): Promise<void>;
}

/** What a voice plays from now on. */
export interface Move {
  voice: CueVoice;
  passes: Passes;
  /** From this second of the media; null: from where it stands. */
  seconds: number | null;
  /** One that is silent sounds from there on. */
  starts?: boolean;
}

interface Piece {
  from: number;
  /** The file ends with it. */
  last: boolean;
}

/** The same for one engine. */
interface EngineRequests {
  load(id: number, sound: PreparedSound, from: number): Promise<NativeStreamStatus>;
  append(id: number, sound: PreparedSound, piece: Piece): Promise<NativeStreamStatus>;
  close(id: number, at?: number): Promise<NativeStreamStatus>;
  start(ids: readonly number[]): Promise<NativeStreamStatus>;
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

  async function place({ engine, id }: CueVoice): Promise<VoicePlace> {
    const reply = await engines[engine].position(id);
    assertNativeStatus(reply);
    if (!reply.place) throw new Error('The engine does not say where the sound stands.');
    return reply.place;
  }

  return {
    load: ({ engine, id }, sound, from) => done(engines[engine].load(id, sound, from)),
    append: ({ engine, id }, sound, piece) => done(engines[engine].append(id, sound, piece)),
    close: ({ engine, id }, at) => done(engines[engine].close(id, at)),
    // All sound in one stream, which belongs to one engine.
    async start(voices) {
      const [first] = voices;
      if (first) await done(engines[first.engine].start(voices.map(({ id }) => id)));
    },
    async pause(voices) {
      const [first] = voices;
      if (first)
        insist(
          await bridge.pauseVoices(
            first.engine,
            voices.map(({ id }) => id),
          ),
        );
    },
    async move(moves) {
      const [first] = moves;
      if (first) insist(await bridge.moveVoices(first.voice.engine, moves.map(toVoiceMove)));
    },
    place,
    position: async (voice) => (await place(voice)).seconds,
    async destroy({ engine, id }) {
      await engines[engine].destroy(id);
    },
  };
}

function insist(result: Result): void {
  if (!result.ok) throw new Error(result.error);
}

function toVoiceMove({ voice, passes, seconds, starts = false }: Move): VoiceMove {
  const { stretches, again, padded, envelope } = passes;
  return { voiceId: voice.id, passes: { stretches, again, padded, envelope }, seconds, starts };
}

function wasapiRequests(bridge: Needs<'bridge'>['bridge']): EngineRequests {
  return {
    load: (id, { pcmFrom, sampleRate, channels, frameCount }, from) =>
      bridge.nativePlaybackLoadStartupPcmBuffer(
        pcmFrom(0),
        sampleRate,
        channels,
        frameCount,
        1,
        id,
        true,
        from,
      ),
    append: (id, { pcmFrom, sampleRate, channels, frameCount }, { from, last }) =>
      bridge.nativePlaybackAppendPcmBuffer(
        pcmFrom(0),
        sampleRate,
        channels,
        frameCount,
        1,
        last,
        id,
        from,
      ),
    close: (id, at) => bridge.nativePlaybackAppendPcmBuffer(NOTHING, 48_000, 2, 0, 1, true, id, at),
    start: bridge.nativePlaybackReleaseVoiceGroup,
    position: bridge.nativePlaybackGetVoicePosition,
    destroy: bridge.nativePlaybackDestroyVoice,
  };
}

/** Here voices go by texts, and sound is at the stream's rate. */
function asioRequests(bridge: Needs<'bridge'>['bridge']): EngineRequests {
  return {
    load: (id, { pcmFrom, channels }, from) =>
      bridge.enqueueAsioCueAudio(pcmFrom(0), channels, String(id), true, false, from),
    append: (id, { pcmFrom, channels }, { from, last }) =>
      bridge.appendAsioCueAudio(pcmFrom(0), channels, String(id), last, from),
    close: (id, at) => bridge.appendAsioCueAudio(NOTHING, 2, String(id), true, at),
    start: (ids) => bridge.releaseAsioVoiceGroup(ids.map(String)),
    position: (id) => bridge.getAsioCueAudioPosition(String(id)),
    destroy: (id) => bridge.removeAsioCueAudio(String(id)),
  };
}
