import type { VoiceEq } from '../../../../bridge/requests/voices';
import type { Passes } from '../../../../morvane-core/sound/passes';
import { hear, type LastHeard } from './loudness';
import type { LtcSignal } from './ltc-signal';
import { type Monitor, MonitorWriter } from './monitor';
import type { Pcm } from './pcm-queue';
import { framesOf, LARGEST_BLOCK, MOST_OUTPUTS } from './rate';
import { FADE_FRAMES, type Strand } from './strand';
import { type Load, Voice } from './voice';

export type VoiceId = string;

/** A new voice waits so long for its levels, so that nothing of it is heard on a wrong output. */
const LONGEST_WAIT_FOR_LEVELS = framesOf(500);

/** Voices that start on the same frame, as soon as all of them have their levels. */
interface Start {
  readonly voices: ReadonlySet<VoiceId>;
  readonly framesLeft: number;
}

/** All that is known at one frame of what the mixer plays. */
export interface MixerState {
  readonly voices: ReadonlyMap<VoiceId, Voice>;
  /** What was broken off, until it has faded out. */
  readonly fading: readonly Strand[];
  readonly starts: readonly Start[];
  /** Timecode sounds also while the voices are held. */
  readonly ltc: ReadonlyMap<number, LtcSignal>;
  /** Every voice stands still. */
  readonly voicesHeld: boolean;
  /** How many voices were heard in the last frames, and how loud each output was. */
  readonly sounding: number;
  readonly heard: LastHeard;
}

/** Adds up all voices, block by block. Operations on a voice that isn't there do nothing. */
export class Mixer {
  #state: MixerState = {
    voices: new Map(),
    fading: [],
    starts: [],
    ltc: new Map(),
    voicesHeld: false,
    sounding: 0,
    heard: [],
  };
  #outputs = Array.from({ length: MOST_OUTPUTS }, () => new Float64Array(LARGEST_BLOCK));

  get state(): MixerState {
    return this.#state;
  }

  /** Answers the state at the next frame, to which `goBack` may lead until the next order. */
  keepState(): MixerState {
    const kept = this.#state;
    this.#change({
      voices: copies(kept.voices),
      fading: kept.fading.map((strand) => strand.copy()),
      ltc: copies(kept.ltc),
    });
    return kept;
  }

  goBack(state: MixerState): void {
    this.#state = state;
  }

  /** Tells others what was known at a frame. */
  tell({ voices, fading, ltc }: MixerState): void {
    for (const signal of ltc.values()) signal.tell();
    for (const voice of voices.values()) {
      voice.tell();
      const { pcm } = voice.state.strand;
      if (fading.every((strand) => strand.pcm !== pcm)) pcm.letGo();
    }
  }

  load(id: VoiceId, load: Load): void {
    const held = this.#voice(id);
    this.#forgetStart(id);
    const leave = (strand: Strand) => this.#change({ fading: [...this.#state.fading, strand] });
    const voice = held?.withSound(load) ?? Voice.of(load, leave);
    this.#change({ voices: new Map(this.#state.voices).set(id, voice) });
    if (!load.armed) this.start([id]);
  }

  append(id: VoiceId, pcm: Pcm, from: number, last: boolean, gone: readonly number[]): void {
    const queue = this.#voice(id)?.state.strand.pcm;
    queue?.release(gone);
    queue?.append(pcm, from, last);
  }

  /** Starts armed voices and resumes paused ones, all on one frame. */
  start(ids: readonly VoiceId[]): void {
    const resting = ids.filter((id) => this.#voice(id)?.state.running === false);
    for (const id of resting) this.#voice(id)?.start();
    const start = { voices: new Set(resting), framesLeft: LONGEST_WAIT_FOR_LEVELS };
    this.#change({ starts: [...this.#state.starts, start] });
  }

  pause(id: VoiceId): void {
    this.#forgetStart(id);
    this.#voice(id)?.pause();
  }

  /**
   * Plays these passes from this frame on, or from where the voice stands. The voice's report has
   * `number` once that is done.
   */
  setPasses(id: VoiceId, passes: Passes, frame: number | null, number: number): void {
    this.#voice(id)?.setPasses(passes, frame, number);
  }

  /** A voice at rest takes levels at once. */
  setLevels(
    id: VoiceId,
    left: ArrayLike<number>,
    right: ArrayLike<number>,
    rampFrames: number,
  ): void {
    this.#voice(id)?.setLevels(left, right, rampFrames);
  }

  setEq(id: VoiceId, band: Partial<VoiceEq>): void {
    this.#voice(id)?.setEq(band);
  }

  watch(id: VoiceId, monitor: Monitor): void {
    this.#voice(id)?.watch(new MonitorWriter(monitor));
  }

  remove(id: VoiceId): void {
    this.#forgetStart(id);
    this.#voice(id)?.breakOff();
    this.#change({ voices: without(this.#state.voices, id) });
  }

  setTimecode(session: number, signal: LtcSignal): void {
    this.#change({ ltc: new Map(this.#state.ltc).set(session, signal) });
  }

  removeTimecode(session: number): void {
    this.#change({ ltc: without(this.#state.ltc, session) });
  }

  /** What is heard fades out, and fades in again when it is played on. */
  breakOff(): void {
    for (const voice of this.#state.voices.values()) voice.hold();
    this.#change({ sounding: 0 });
  }

  /** Every voice stands still until it is let go. */
  holdVoices(): void {
    this.breakOff();
    this.#change({ voicesHeld: true });
  }

  letVoicesGo(): void {
    this.#change({ voicesHeld: false });
  }

  /** The device has stopped: what fades out is cut off. */
  halt(): void {
    for (const voice of this.#state.voices.values()) voice.halt();
    this.#change({ fading: [], sounding: 0, heard: [] });
  }

  /** Plays what fades out to its end, by itself. */
  takeFading(channels: number): Float32Array {
    const before = this.#state;
    const rest = new Float32Array(FADE_FRAMES * channels);
    this.#change({ voices: new Map(), starts: [], ltc: new Map() });
    this.render(rest, channels);
    this.#state = { ...before, fading: [] };
    return rest;
  }

  /** Writes the next frames, interleaved, for as many outputs as there are `channels`. */
  render(target: Float32Array, channels: number): void {
    const frames = target.length / channels;
    for (let done = 0; done < frames; done += LARGEST_BLOCK) {
      const count = Math.min(LARGEST_BLOCK, frames - done);
      const outputs = this.#outputs.slice(0, channels);
      for (const output of outputs) output.fill(0, 0, count);
      this.#mix(count, outputs);
      this.#change({ heard: hear(this.#state.heard, count, outputs) });
      for (const [channel, output] of outputs.entries()) {
        for (let i = 0, at = done * channels + channel; i < count; i += 1, at += channels) {
          target[at] = output[i] as number;
        }
      }
    }
  }

  #change(change: Partial<MixerState>): void {
    this.#state = { ...this.#state, ...change };
  }

  #voice(id: VoiceId): Voice | undefined {
    return this.#state.voices.get(id);
  }

  #mix(count: number, outputs: Float64Array[]): void {
    const { ltc, fading, voices, voicesHeld } = this.#state;
    for (const signal of ltc.values()) signal.play(count, outputs);
    this.#change({
      fading: fading.filter((strand) => !strand.silent && strand.play(count, outputs) > 0),
    });
    if (voicesHeld) return;

    const waiting = this.#voicesThatWait(count);
    let sounding = 0;
    for (const [id, voice] of voices) {
      if (!voice.state.running || waiting.has(id)) continue;
      voice.play(count, outputs);
      if (voice.state.sounding) sounding += 1;
    }
    this.#change({ sounding });
  }

  #voicesThatWait(count: number): Set<VoiceId> {
    const waiting = new Set<VoiceId>();
    if (this.#state.starts.length === 0) return waiting;
    const starts = this.#state.starts.flatMap(({ voices, framesLeft }) => {
      const together = Array.from(voices, (id) => this.#voice(id));
      if (framesLeft > 0 && together.some((voice) => voice?.state.levelled === false)) {
        for (const id of voices) waiting.add(id);
        return { voices, framesLeft: framesLeft - count };
      }
      if (together.length > 1) for (const voice of together) voice?.keepPace();
      return [];
    });
    this.#change({ starts });
    return waiting;
  }

  #forgetStart(id: VoiceId): void {
    const { starts } = this.#state;
    this.#change({
      starts: starts.map((start) =>
        start.voices.has(id)
          ? { ...start, voices: new Set([...start.voices].filter((other) => other !== id)) }
          : start,
      ),
    });
  }
}

function copies<Key, Value extends { copy(): Value }>(
  all: ReadonlyMap<Key, Value>,
): Map<Key, Value> {
  const copied = new Map<Key, Value>();
  for (const [key, one] of all) copied.set(key, one.copy());
  return copied;
}

function without<Key, Value>(all: ReadonlyMap<Key, Value>, key: Key): Map<Key, Value> {
  const others = new Map(all);
  others.delete(key);
  return others;
}
