import type { VoicePlace } from '../../../../bridge/requests/passes';
import { LEVEL_RAMP_MS, type VoiceEq } from '../../../../bridge/requests/voices';
import {
  enter,
  type Passes,
  type Place,
  type Range,
  soundAhead,
  WHOLE_FILE,
} from '../../../../morvane-core/sound/passes';
import { hold, isShared, newSharedSamples } from '../../../shared-samples';
import type { VoiceId } from '../mixer/mixer';
import { type Monitor, newMonitor } from '../mixer/monitor';
import type { Pcm } from '../mixer/pcm-queue';
import { framesOf, MOST_OUTPUTS, SAMPLE_RATE } from '../mixer/rate';
import { inReport, REPORT_LENGTH } from '../mixer/voice-report';
import type { MixerCall } from '../worker/messages';

/** Why an operation was refused, or null when it is done. */
export type Refusal = string | null;

interface HeldVoice {
  report: Float64Array;
  /** The pieces of its file that the mixer has, the latest last. */
  parts: Range[];
  /** Behind the last frame of the file, once that is known. */
  fileEnd: number | null;
  passes: Passes;
  /**
   * The last order that moved the voice, and where it leads. As long as the mixer hasn't reported
   * this number, its report is about the place before.
   */
  order: { number: number; place: Place };
  monitor?: Monitor;
}

/**
 * Sound that was played is kept for 30 s, for a seek back. What a loop plays again within 75 s is
 * kept, too.
 */
const KEPT_BEHIND = framesOf(30_000);
const KEPT_AHEAD = framesOf(75_000);

/** Where a piece of sound stands in its file. Without `from` it follows the last piece. */
export interface PieceOfFile {
  from?: number;
  /** The file ends with it. */
  last: boolean;
}

/** What a voice plays from now on. */
export interface Move {
  id: VoiceId;
  passes: Passes;
  /** From this second of the file; null: from where it stands. */
  seconds: number | null;
  /** One that is silent sounds from there on. */
  starts: boolean;
}

/** The voices that the mixer holds, as this thread knows them. */
export interface Voices {
  load(id: VoiceId, pcm: Pcm, how: PieceOfFile & { gain: number; armed: boolean }): Refusal;
  append(id: VoiceId, pcm: Pcm, piece: PieceOfFile): Refusal;
  /** Starts these voices, all on the same frame. */
  start(ids: readonly VoiceId[]): Refusal;
  /** Pauses these voices, all on the same frame. */
  pause(ids: readonly VoiceId[]): Refusal;
  /** Moves these voices, all on the same frame, each to its own place. */
  move(moves: readonly Move[]): Refusal;
  /** To a second of the file. */
  seek(id: VoiceId, seconds: number): Refusal;
  place(id: VoiceId): VoicePlace | null;
  setLevels(
    id: VoiceId,
    left: ArrayLike<number>,
    right: ArrayLike<number>,
    rampMs?: number,
  ): Refusal;
  setEq(id: VoiceId, band: Partial<VoiceEq>): Refusal;
  /** Records what the voice sounds like, from now on. */
  watch(id: VoiceId): Monitor | null;
  remove(id: VoiceId): void;
  removeAll(): void;
  removeFinished(): void;
  /** The mixer's thread has died, and the voices with it. */
  forget(): void;
}

interface VoicesNeeds {
  /** The mixer carries these out on one frame. */
  call(...calls: MixerCall[]): void;
  /** Why there is no mixer at the moment. */
  unavailable(): Refusal;
}

export function createVoices({ call, unavailable }: VoicesNeeds): Voices {
  const held = new Map<VoiceId, HeldVoice>();
  const unknown = 'This voice is not loaded.';

  const whenHeld = (id: VoiceId, doIt: (voice: HeldVoice) => Refusal): Refusal => {
    const voice = held.get(id);
    return voice ? doIt(voice) : unknown;
  };
  const done = (...calls: MixerCall[]): null => {
    call(...calls);
    return null;
  };
  const isHeld = (id: VoiceId) => held.has(id);
  const isCurrent = ({ report, order }: HeldVoice) => report[inReport.order] === order.number;
  const placeOf = (voice: HeldVoice): Place => {
    if (!isCurrent(voice)) return voice.order.place;
    const read = (place: number) => voice.report[place] ?? 0;
    return {
      frame: read(inReport.frame),
      stretch: read(inReport.stretch),
      made: read(inReport.made),
    };
  };
  const isThrough = (voice: HeldVoice) => isCurrent(voice) && voice.report[inReport.ended] === 1;

  function move(moves: readonly Move[]): Refusal {
    const calls = moves.flatMap(({ id, passes, seconds }): MixerCall[] => {
      const voice = held.get(id);
      if (!voice) return [];
      const frame = seconds === null ? null : Math.max(0, Math.round(seconds * SAMPLE_RATE) || 0);
      const place = enter(passes, frame ?? placeOf(voice).frame);
      voice.passes = passes;
      voice.order = { number: voice.order.number + 1, place };
      return [['setPasses', id, passes, frame, voice.order.number]];
    });
    const starting = moves.flatMap(({ id, starts }) => (starts && isHeld(id) ? id : []));
    if (starting.length > 0) calls.push(['start', starting]);
    return calls.length > 0 ? done(...calls) : unknown;
  }

  const remove = (id: VoiceId) => {
    if (held.delete(id)) call(['remove', id]);
  };

  return {
    load(id, pcm, { gain, armed, from = 0, last }) {
      const refusal = unavailable();
      if (refusal !== null) return refusal;
      const to = from + framesIn(pcm);
      const report = new Float64Array(new SharedArrayBuffer(8 * REPORT_LENGTH));
      report[inReport.frame] = from;
      held.set(id, {
        report,
        parts: [{ from, to }],
        fileEnd: last ? to : null,
        passes: WHOLE_FILE,
        order: { number: 0, place: { stretch: 0, frame: from, made: 0 } },
        monitor: held.get(id)?.monitor,
      });
      return done(['load', id, { pcm: shared(pcm), from, last, gain, armed, report }]);
    },
    append: (id, pcm, { from: given, last }) =>
      whenHeld(id, (voice) => {
        const from = given ?? voice.parts.at(-1)?.to ?? 0;
        const to = from + framesIn(pcm);
        const gone = to === from ? [] : getPlayedParts(voice, placeOf(voice));
        voice.parts = voice.parts.filter((part) => !gone.includes(part));
        if (to > from) voice.parts.push({ from, to });
        if (last) voice.fileEnd = to;
        const froms = gone.map((part) => part.from);
        return done(['append', id, shared(pcm), from, last, froms]);
      }),
    start(ids) {
      const there = ids.filter(isHeld);
      return there.length > 0 ? done(['start', there]) : unknown;
    },
    pause(ids) {
      const calls = ids.filter(isHeld).map((id): MixerCall => ['pause', id]);
      return calls.length > 0 ? done(...calls) : unknown;
    },
    move,
    seek: (id, seconds) =>
      move([{ id, passes: held.get(id)?.passes ?? WHOLE_FILE, seconds, starts: false }]),
    place(id) {
      const voice = held.get(id);
      if (!voice) return null;
      const { parts, fileEnd } = voice;
      const { frame, stretch, made } = placeOf(voice);
      return {
        seconds: Math.min(frame, fileEnd ?? Number.POSITIVE_INFINITY) / SAMPLE_RATE,
        duration: Math.max(...parts.map(({ to }) => to)) / SAMPLE_RATE,
        stretch,
        made,
        turns: voice.report[inReport.turns] ?? 0,
        through: isThrough(voice),
        held: parts,
        fileEnd,
      };
    },
    watch(id) {
      const voice = held.get(id);
      if (!voice) return null;
      if (!voice.monitor) {
        voice.monitor = newMonitor();
        call(['watch', id, voice.monitor]);
      }
      return voice.monitor;
    },
    setLevels: (id, left, right, rampMs = LEVEL_RAMP_MS) =>
      whenHeld(id, () => done(['setLevels', id, toGains(left), toGains(right), framesOf(rampMs)])),
    setEq: (id, band) => whenHeld(id, () => done(['setEq', id, band])),
    remove,
    removeAll() {
      for (const id of [...held.keys()]) remove(id);
    },
    removeFinished() {
      for (const [id, voice] of [...held]) if (isThrough(voice)) remove(id);
    },
    forget: () => held.clear(),
  };
}

const framesIn = ({ samples, channels }: Pcm) => Math.floor(samples.length / channels);

/**
 * The pieces that the mixer can let go: they were played a while ago, and don't come again soon.
 */
function getPlayedParts({ parts, passes, fileEnd }: HeldVoice, place: Place): Range[] {
  const behind = { from: place.frame - KEPT_BEHIND, to: place.frame };
  const kept = [behind, ...soundAhead(passes, place, KEPT_AHEAD, fileEnd)];
  return parts.filter((part) => !kept.some(({ from, to }) => part.from < to && from < part.to));
}

const toGains = (side: ArrayLike<number>) => new Float32Array(side).subarray(0, MOST_OUTPUTS);

/**
 * The sound in shared memory, held for the mixer, whose thread then reads it without another copy.
 */
function shared({ samples, channels }: Pcm): Pcm {
  if (isShared(samples)) return { samples: hold(samples), channels };
  const copy = newSharedSamples(samples.length);
  copy.set(samples);
  return { samples: copy, channels };
}
