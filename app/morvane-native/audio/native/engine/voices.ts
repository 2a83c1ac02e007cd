import { LEVEL_RAMP_MS, type VoiceEq } from '../../../../bridge/requests/voices';
import { freeSoonAfterUse, hold, isShared, newSharedSamples } from '../../../shared-samples';
import type { VoiceId } from '../mixer/mixer';
import type { Pcm } from '../mixer/pcm-queue';
import { framesOf, MOST_OUTPUTS, SAMPLE_RATE } from '../mixer/rate';
import { newScope, type Scope } from '../mixer/scope';
import { REPORT_LENGTH, report } from '../mixer/voice-report';
import type { MixerCall } from '../worker/messages';

/** Why an operation was refused, or null when it is done. */
export type Refusal = string | null;

interface HeldVoice {
  report: Float64Array;
  frames: number;
  /** No more sound follows. */
  complete: boolean;
  /** The mixer's report holds once it has carried out the last seek. */
  seek: { number: number; frame: number };
  scope?: Scope;
}

export interface VoicePlace {
  seconds: number;
  duration: number;
}

/** The voices that the mixer holds, as this thread knows them. */
export interface Voices {
  load(id: VoiceId, pcm: Pcm, how: { gain: number; armed: boolean; last: boolean }): Refusal;
  append(id: VoiceId, pcm: Pcm, last: boolean): Refusal;
  /** Starts those that are held on one frame. */
  start(ids: readonly VoiceId[]): Refusal;
  pause(id: VoiceId): Refusal;
  seek(id: VoiceId, seconds: number): Refusal;
  place(id: VoiceId): VoicePlace | null;
  setLevels(
    id: VoiceId,
    left: ArrayLike<number>,
    right: ArrayLike<number>,
    rampMs?: number,
  ): Refusal;
  setEq(id: VoiceId, band: Partial<VoiceEq>): Refusal;
  /** What the voice sounds like, from now on. */
  watch(id: VoiceId): Scope | null;
  remove(id: VoiceId): void;
  removeAll(): void;
  removeFinished(): void;
  /** The mixer has lost them. */
  forget(): void;
}

interface VoicesNeeds {
  call(call: MixerCall): void;
  /** Why there is no mixer at the moment. */
  unavailable(): Refusal;
}

export function createVoices({ call, unavailable }: VoicesNeeds): Voices {
  const held = new Map<VoiceId, HeldVoice>();
  const unknown = 'This voice is not loaded.';

  /** Only for voices that are held. */
  const whenHeld = (id: VoiceId, doIt: (voice: HeldVoice) => Refusal): Refusal => {
    const voice = held.get(id);
    return voice ? doIt(voice) : unknown;
  };
  const done = (...calls: MixerCall[]): null => {
    for (const one of calls) call(one);
    return null;
  };
  const position = ({ report: numbers, seek, complete, frames }: HeldVoice) => {
    const done = numbers[report.seek] === seek.number;
    const frame = done ? (numbers[report.position] ?? 0) : seek.frame;
    return complete ? Math.min(frame, frames) : frame;
  };

  const remove = (id: VoiceId) => {
    if (held.delete(id)) call(['remove', id]);
  };

  return {
    load(id, pcm, { gain, armed, last }) {
      const refusal = unavailable();
      if (refusal !== null) return refusal;
      const numbers = new Float64Array(new SharedArrayBuffer(8 * REPORT_LENGTH));
      held.set(id, {
        report: numbers,
        frames: pcm.samples.length / pcm.channels,
        complete: last,
        seek: { number: 0, frame: 0 },
        scope: held.get(id)?.scope,
      });
      return done(['load', id, { pcm: shared(pcm), gain, armed, report: numbers }]);
    },
    append: (id, pcm, last) =>
      whenHeld(id, (voice) => {
        voice.frames += pcm.samples.length / pcm.channels;
        voice.complete = last;
        return done(['append', id, shared(pcm), last]);
      }),
    start(ids) {
      const there = ids.filter((id) => held.has(id));
      return there.length > 0 ? done(['start', there]) : unknown;
    },
    pause: (id) => whenHeld(id, () => done(['pause', id])),
    seek: (id, seconds) =>
      whenHeld(id, (voice) => {
        const frame = Math.max(0, Math.round(seconds * SAMPLE_RATE) || 0);
        if (frame < (voice.report[report.start] ?? 0)) {
          return 'This part of the sound is no longer loaded.';
        }
        voice.seek = { number: voice.seek.number + 1, frame };
        return done(['seek', id, frame, voice.seek.number]);
      }),
    place(id) {
      const voice = held.get(id);
      if (!voice) return null;
      return { seconds: position(voice) / SAMPLE_RATE, duration: voice.frames / SAMPLE_RATE };
    },
    watch(id) {
      const voice = held.get(id);
      if (!voice) return null;
      if (!voice.scope) {
        voice.scope = newScope();
        call(['watch', id, voice.scope]);
      }
      return voice.scope;
    },
    setLevels: (id, left, right, rampMs = LEVEL_RAMP_MS) =>
      whenHeld(id, () => done(['setLevels', id, toGains(left), toGains(right), framesOf(rampMs)])),
    setEq: (id, band) => whenHeld(id, () => done(['setEq', id, band])),
    remove,
    removeAll() {
      for (const id of [...held.keys()]) remove(id);
    },
    removeFinished() {
      for (const [id, voice] of [...held]) {
        if (voice.complete && position(voice) >= voice.frames) remove(id);
      }
    },
    forget: () => held.clear(),
  };
}

const toGains = (side: ArrayLike<number>) => new Float32Array(side).subarray(0, MOST_OUTPUTS);

/** Where the mixer's thread can read it without another copy. It is held for the mixer. */
function shared({ samples, channels }: Pcm): Pcm {
  if (isShared(samples)) return { samples: hold(samples), channels };
  const copy = newSharedSamples(samples.length);
  copy.set(samples);
  return { samples: freeSoonAfterUse(copy), channels };
}
