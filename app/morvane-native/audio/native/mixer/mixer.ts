import type { VoiceEq } from '../../../../bridge/requests/voices';
import type { Passes } from '../../../../morvane-core/sound/passes';
import { LevelMeter } from './level-meter';
import type { LtcSignal } from './ltc-signal';
import { type Monitor, MonitorWriter } from './monitor';
import type { Pcm } from './pcm-queue';
import { framesOf, LARGEST_BLOCK, MOST_OUTPUTS } from './rate';
import type { Strand } from './strand';
import { type Load, Voice } from './voice';

export type VoiceId = string;

/** A new voice waits so long for its levels, so that nothing of it is heard on a wrong output. */
const LONGEST_WAIT_FOR_LEVELS = framesOf(500);

/** Voices that start on the same frame, as soon as all of them have their levels. */
interface Start {
  voices: Set<Voice>;
  framesLeft: number;
}

/** Adds up all voices, block by block. Operations on a voice that isn't there do nothing. */
export class Mixer {
  readonly meters = Array.from({ length: MOST_OUTPUTS }, () => new LevelMeter());
  /** Timecode sounds also while the voices are held. */
  readonly ltc = new Map<number, LtcSignal>();
  voicesHeld = false;
  /** How many voices were heard in the last block. */
  sounding = 0;
  #voices = new Map<VoiceId, Voice>();
  #starts = new Set<Start>();
  #fading: Strand[] = [];
  #outputs = Array.from({ length: MOST_OUTPUTS }, () => new Float64Array(LARGEST_BLOCK));

  load(id: VoiceId, load: Load): void {
    const held = this.#voices.get(id);
    if (held) {
      this.#forgetStart(held);
      held.load(load);
    }
    const voice = held ?? new Voice(load, (strand) => this.#fading.push(strand));
    this.#voices.set(id, voice);
    if (!load.armed) this.start([id]);
  }

  append(id: VoiceId, pcm: Pcm, from: number, last: boolean, gone: readonly number[]): void {
    this.#voices.get(id)?.append(pcm, from, last, gone);
  }

  /** Starts armed voices and resumes paused ones, all on one frame. */
  start(ids: readonly VoiceId[]): void {
    const voices = ids.flatMap((id) => this.#voices.get(id) ?? []);
    const resting = voices.filter((voice) => !voice.running);
    for (const voice of resting) voice.start();
    this.#starts.add({ voices: new Set(resting), framesLeft: LONGEST_WAIT_FOR_LEVELS });
  }

  pause(id: VoiceId): void {
    const voice = this.#voices.get(id);
    if (!voice) return;
    this.#forgetStart(voice);
    voice.pause();
  }

  /**
   * Plays these passes from this frame on, or from where the voice stands. The voice's report has
   * `number` once that is done.
   */
  setPasses(id: VoiceId, passes: Passes, frame: number | null, number: number): void {
    this.#voices.get(id)?.setPasses(passes, frame, number);
  }

  /** A voice at rest takes levels at once. */
  setLevels(
    id: VoiceId,
    left: ArrayLike<number>,
    right: ArrayLike<number>,
    rampFrames: number,
  ): void {
    this.#voices.get(id)?.setLevels(left, right, rampFrames);
  }

  setEq(id: VoiceId, band: Partial<VoiceEq>): void {
    this.#voices.get(id)?.setEq(band);
  }

  watch(id: VoiceId, monitor: Monitor): void {
    this.#voices.get(id)?.watch(new MonitorWriter(monitor));
  }

  remove(id: VoiceId): void {
    const voice = this.#voices.get(id);
    if (!voice) return;
    this.#forgetStart(voice);
    voice.breakOff();
    this.#voices.delete(id);
  }

  /** Every voice stands still until `voicesHeld` is false again. */
  holdVoices(): void {
    this.voicesHeld = true;
    for (const voice of this.#voices.values()) voice.hold();
    this.sounding = 0;
  }

  /** The device has stopped: what fades out is cut off. */
  halt(): void {
    for (const voice of this.#voices.values()) voice.halt();
    this.#fading = [];
    this.sounding = 0;
  }

  /** Writes the next frames, interleaved, for as many outputs as there are `channels`. */
  render(target: Float32Array, channels: number): void {
    const frames = target.length / channels;
    for (let done = 0; done < frames; done += LARGEST_BLOCK) {
      const count = Math.min(LARGEST_BLOCK, frames - done);
      const outputs = this.#outputs.slice(0, channels);
      for (const output of outputs) output.fill(0, 0, count);
      this.#mix(count, outputs);
      for (const [channel, output] of outputs.entries()) {
        this.meters[channel]?.hear(output, count);
        for (let i = 0, at = done * channels + channel; i < count; i += 1, at += channels) {
          target[at] = output[i] as number;
        }
      }
    }
  }

  #mix(count: number, outputs: Float64Array[]): void {
    for (const signal of this.ltc.values()) signal.play(count, outputs);
    this.#fading = this.#fading.filter(
      (strand) => !strand.silent && strand.play(count, outputs) > 0,
    );
    if (this.voicesHeld) return;

    const waiting = this.#voicesThatWait(count);
    this.sounding = 0;
    for (const voice of this.#voices.values()) {
      if (!voice.running || waiting.has(voice)) continue;
      voice.play(count, outputs);
      if (voice.sounding) this.sounding += 1;
    }
  }

  #voicesThatWait(count: number): Set<Voice> {
    const waiting = new Set<Voice>();
    for (const start of this.#starts) {
      const ready = [...start.voices].every((voice) => voice.levelled);
      if (ready || start.framesLeft <= 0) {
        this.#starts.delete(start);
      } else {
        start.framesLeft -= count;
        for (const voice of start.voices) waiting.add(voice);
      }
    }
    return waiting;
  }

  #forgetStart(voice: Voice): void {
    for (const { voices } of this.#starts) voices.delete(voice);
  }
}
