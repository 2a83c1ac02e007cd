import type { Passes, VoicePlace } from '../../../bridge/requests/passes';
import type { MixerReply } from '../../../bridge/requests/sound-stream';
import type { VoiceMove } from '../../../bridge/requests/voices';
import { PASS_RATE } from '../../../morvane-core/sound/passes';
import type { Needs } from '../../services';
import type { PreparedSound } from '../preparation/main-decoder';
import { throwRefusal } from '../refusal';
import type { CueVoice } from './voices';

/** What is asked of the mixer for a voice. All reject with the mixer's reason when it refuses. */
export interface VoiceRequests {
  /** The sound takes the place of what the voice held, and is silent until `start`. */
  load(voice: CueVoice, sound: PreparedSound, piece: Piece): Promise<void>;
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
  /** Never rejects: the voice is gone in any case. */
  destroy(voice: CueVoice): Promise<void>;
}

/** What a voice plays from now on. */
export interface Move {
  voice: CueVoice;
  passes: Passes;
  /** From this second of the media; null: from where it stands. */
  seconds: number | null;
  /** A silent voice sounds from there on. */
  starts?: boolean;
}

interface Piece {
  from: number;
  /** The file ends with this piece. */
  last: boolean;
}

const NOTHING = new Float32Array(0);

export function createVoiceRequests({ bridge }: Needs<'bridge'>): VoiceRequests {
  const done = async (reply: Promise<MixerReply>) => throwRefusal(await reply);
  const idsOf = (voices: readonly CueVoice[]) => voices.map(({ id }) => id);

  async function place({ id }: CueVoice): Promise<VoicePlace> {
    const reply = await bridge.nativePlaybackGetVoicePosition(id);
    throwRefusal(reply);
    if (!reply.place) throw new Error('The mixer does not say where the sound stands.');
    return reply.place;
  }

  return {
    load({ id }, { pcmFrom, sampleRate, channels, frameCount }, { from, last }) {
      const sound = [pcmFrom(0), sampleRate, channels, frameCount, 1, id] as const;
      return done(bridge.nativePlaybackLoadStartupPcmBuffer(...sound, true, from, last));
    },
    append({ id }, { pcmFrom, sampleRate, channels, frameCount }, { from, last }) {
      const sound = [pcmFrom(0), sampleRate, channels, frameCount, 1] as const;
      return done(bridge.nativePlaybackAppendPcmBuffer(...sound, last, id, from));
    },
    close: ({ id }, at) =>
      done(bridge.nativePlaybackAppendPcmBuffer(NOTHING, PASS_RATE, 2, 0, 1, true, id, at)),
    async start(voices) {
      if (voices.length > 0) await done(bridge.nativePlaybackReleaseVoiceGroup(idsOf(voices)));
    },
    async pause(voices) {
      if (voices.length > 0) await done(bridge.pauseVoices(idsOf(voices)));
    },
    async move(moves) {
      if (moves.length > 0) await done(bridge.moveVoices(moves.map(toVoiceMove)));
    },
    place,
    position: async (voice) => (await place(voice)).seconds,
    async destroy({ id }) {
      await bridge.nativePlaybackDestroyVoice(id);
    },
  };
}

function toVoiceMove({ voice, passes, seconds, starts = false }: Move): VoiceMove {
  const { stretches, again, padded, envelope } = passes;
  return { voiceId: voice.id, passes: { stretches, again, padded, envelope }, seconds, starts };
}
