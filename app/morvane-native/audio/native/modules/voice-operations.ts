/*
 * Turns a module's voice ids into the mixer's keys, passes each operation on to the engine's
 * voices, and wraps the refusal that comes back, null when it was done. Most operations answer
 * with the stream's status through `answer`; `orders` give a bare `Result` instead.
 */
import type { Result } from '../../../../bridge/request';
import type { NativeStreamStatus } from '../../../../bridge/requests/audio-devices';
import type { VoiceEq, VoicePosition } from '../../../../bridge/requests/voices';
import type { AudioEngine } from '../engine/audio-engine';
import type { EngineName } from '../engine/stream';
import type { PieceOfFile, Refusal } from '../engine/voices';
import type { Pcm } from '../mixer/pcm-queue';
import type { Answer } from './answers';
import type { VoiceOrders } from './voice-orders';
import { voiceTelemetry } from './voice-telemetry';

/**
 * What both modules do with their voices. Each module has ids of its own for them. Sound comes as
 * `readPcm` gives it: in place of what can't be played stands the reason. `more` is answered beside
 * the rest when the operation is done.
 */
export function createVoiceOperations<Id extends number | string>(
  { voices }: AudioEngine,
  name: EngineName,
  answer: Answer,
) {
  type More = Partial<NativeStreamStatus>;
  /** The mixer holds the voices of both modules. */
  const keyOf = (id: Id | number) => `${name} ${id}`;
  const orders: VoiceOrders = {
    // The whole list goes over in one call, and one refusal answers for all of it.
    pauseVoices: (voiceIds) => toResult(voices.pause(voiceIds.map(keyOf))),
    moveVoices: (moves) =>
      toResult(voices.move(moves.map(({ voiceId, ...move }) => ({ id: keyOf(voiceId), ...move })))),
  };

  function position(id: Id): VoicePosition {
    // Without a place the answer is a refusal that still carries `found` and `voiceId`, so a
    // caller can tell an unknown voice by `found` alone.
    const place = voices.place(keyOf(id));
    if (!place) return { ...answer('This voice is not loaded.'), found: false, voiceId: id };
    const { seconds, duration } = place;
    return { ...answer(null), found: true, voiceId: id, currentTime: seconds, duration, place };
  }

  return {
    orders,
    // A text in place of sound becomes the refusal itself, and the voices are not touched.
    load: (
      id: Id,
      sound: Pcm | string,
      how: PieceOfFile & { gain: number; armed: boolean },
      more?: More,
    ) => answer(typeof sound === 'string' ? sound : voices.load(keyOf(id), sound, how), more),
    append: (id: Id, sound: Pcm | string, piece: PieceOfFile) =>
      answer(typeof sound === 'string' ? sound : voices.append(keyOf(id), sound, piece)),
    start: (ids: readonly Id[]) => answer(voices.start(ids.map(keyOf))),
    // Resuming is starting a group of one, by the same call that releases several voices together.
    resume: (id: Id) => answer(voices.start([keyOf(id)])),
    pause: (id: Id) => answer(voices.pause([keyOf(id)])),
    seek: (id: Id, seconds: number) => answer(voices.seek(keyOf(id), seconds)),
    position,
    setLevels: (
      id: Id,
      left: ArrayLike<number>,
      right: ArrayLike<number>,
      rampMs?: number,
      more?: More,
    ) => answer(voices.setLevels(keyOf(id), left, right, rampMs), more),
    setEq: (id: Id, band: Partial<VoiceEq>) => answer(voices.setEq(keyOf(id), band)),
    telemetry: (id: Id) => voiceTelemetry(voices, keyOf(id)),
    // Removal has no refusal to pass on, so the answer is that it was done.
    remove(id: Id) {
      voices.remove(keyOf(id));
      return answer(null);
    },
  };
}

const toResult = (refusal: Refusal): Result =>
  refusal === null ? { ok: true } : { ok: false, error: refusal };
