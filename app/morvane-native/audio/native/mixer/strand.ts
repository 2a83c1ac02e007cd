import { applyFileEnvelope } from '../../../../morvane-core/sound/gain-envelope';
import {
  behindHeld,
  endOfStretch,
  type Passes,
  type Place,
  passBy,
  turn,
} from '../../../../morvane-core/sound/passes';
import type { PcmQueue } from './pcm-queue';
import { type Coefficients, equalise, NOTHING_RINGS } from './peaking-filter';
import { framesOf, LARGEST_BLOCK } from './rate';
import { AFRESH, AT_THE_BEGINNING, copyOf, type StrandState, UNTOUCHED } from './strand-state';
import { COPIED, COPY, needsTreatment, placeGains, treatCopied } from './treatments';

/**
 * Pause, resume, seek, removal, an early end and the edges of missing sound go over this time, so
 * that none of them clicks.
 */
export const FADE_FRAMES = framesOf(5);

const [left, right] = COPIED;

/**
 * Sound on its way from a place of a queue to the outputs. A voice plays one. Where it breaks off
 * or jumps, a copy of it fades out while the voice is already at its new place.
 */
export class Strand {
  private constructor(
    readonly pcm: PcmQueue,
    readonly state: StrandState,
  ) {}

  static of(pcm: PcmQueue): Strand {
    return new Strand(pcm, { ...UNTOUCHED, ...AT_THE_BEGINNING, ...AFRESH });
  }

  copy(): Strand {
    return new Strand(this.pcm, copyOf(this.state));
  }

  /** Other sound, which is treated like this one. */
  withSound(pcm: PcmQueue): Strand {
    return new Strand(pcm, { ...this.state, ...AT_THE_BEGINNING, ...AFRESH });
  }

  /** A strand that goes on from here like this one, but fades out. */
  fadingCopy(): Strand {
    const volumeStep = -this.state.volume / FADE_FRAMES;
    return new Strand(this.pcm, { ...this.state, volumeStep, monitor: null });
  }

  fadeIn(): void {
    Object.assign(this.state, { volume: 0, volumeStep: 1 / FADE_FRAMES, edge: 1 });
  }

  startAfresh(): void {
    Object.assign(this.state, AFRESH);
  }

  setGains(sides: readonly ArrayLike<number>[], rampFrames: number): void {
    const { state } = this;
    state.gains = state.gains.to(state.rampLeft, sides, rampFrames);
    state.rampLeft = rampFrames;
  }

  /**
   * Another equaliser begins with nothing in it: in one of a much lower frequency, what rings in the
   * old one would go on a hundred times louder. When sound is heard, the new one has run over the last
   * of it already, so it doesn't set in anew with each step of a drag.
   */
  setEq(eq: Coefficients | null, isHeard: boolean): void {
    const { state } = this;
    state.eq = eq;
    state.ringing = NOTHING_RINGS;
    if (!eq || !isHeard) return;
    const { frame } = state.place;
    const from = Math.max(0, frame - LARGEST_BLOCK);
    const count = this.pcm.read(from, frame - from, COPIED, 0);
    state.ringing = equalise(left, right, count, eq, NOTHING_RINGS);
  }

  get silent(): boolean {
    return this.state.volume === 0 && this.state.volumeStep <= 0;
  }

  goTo(passes: Passes, place: Place): void {
    Object.assign(this.state, { passes, place, ended: false });
  }

  /** The sound breaks off so soon that no time is left to fade out there. */
  get breaksOff(): boolean {
    return this.#soundEnd(this.#stretchEnd()) - this.state.place.frame < FADE_FRAMES;
  }

  /** Adds the next frames to the outputs; answers how many there were. */
  play(count: number, outputs: Float64Array[]): number {
    const { state } = this;
    const isPlain = state.edge === 1 && !needsTreatment(state);
    const { frame } = state.place;
    const isWithin = isPlain && !state.ended && frame + count < this.#stretchEnd() - FADE_FRAMES;
    const inPlace = isWithin ? this.pcm.find(frame, count + FADE_FRAMES) : null;
    const frames = inPlace ? count : this.#copyNext(count);
    if (frames > 0) {
      state.gains.mix(inPlace ?? COPY, frames, outputs, state.rampLeft);
      state.rampLeft = Math.max(0, state.rampLeft - frames);
    }
    if (inPlace) this.#moveOn(count);
    return frames;
  }

  #moveOn(frames: number): void {
    const { state } = this;
    state.begun = true;
    const { stretch, frame, made } = state.place;
    state.place = { stretch, frame: frame + frames, made };
  }

  /** Where the present stretch ends, as far as the file's length is known. */
  #stretchEnd(): number {
    return endOfStretch(this.state.passes, this.state.place.stretch, this.pcm.fileEnd);
  }

  /** Brings the next frames into `COPY` as they are to be heard; answers how many there were. */
  #copyNext(count: number): number {
    const frames = this.#collect(count);
    if (frames > 0) treatCopied(this.state, frames);
    return frames;
  }

  /**
   * Copies the next frames. Where a stretch ends, the first frame of the next one follows at once.
   */
  #collect(count: number): number {
    const { state } = this;
    let done = 0;
    let turnsInVain = 0;
    while (done < count && !state.ended) {
      const { frame } = state.place;
      const end = this.#stretchEnd();
      if (frame >= end) {
        // The file may be shorter than the passes say.
        turnsInVain = this.#turn(end) ? 0 : turnsInVain + 1;
        if (turnsInVain > state.passes.stretches.length) state.ended = true;
        continue;
      }
      turnsInVain = 0;
      const got = this.#read(frame, Math.min(count - done, end - frame), done);
      if (got === 0) break;
      const { envelope } = state.passes;
      if (envelope) {
        placeGains.fill(1, done, done + got);
        applyFileEnvelope(envelope, frame, [placeGains], done, got);
      }
      const soundLeft = this.#soundEnd(end) - frame;
      if (state.edge < 1 || soundLeft - got < FADE_FRAMES) this.#fadeEdge(soundLeft, done, got);
      this.#moveOn(got);
      done += got;
    }
    return done;
  }

  /**
   * Answers how many frames there were. Those that aren't decoded yet are silence, and the voice is
   * where it would be with them. Only its very first one is waited for.
   */
  #read(frame: number, count: number, at: number): number {
    const { pcm } = this;
    const got = frame < pcm.fileEnd ? pcm.read(frame, count, COPIED, at) : 0;
    if (got > 0 || !this.state.begun) return got;
    const silent = Math.min(count, pcm.nextPiece(frame) - frame);
    left.fill(0, at, at + silent);
    right.fill(0, at, at + silent);
    return silent;
  }

  /**
   * The frame at which the sound breaks off, since what follows isn't heard or isn't there. The
   * file's own end needs no fade.
   */
  #soundEnd(end: number): number {
    const { fileEnd, parts } = this.pcm;
    const missing = behindHeld(parts, this.state.place.frame);
    if (missing < Math.min(end, fileEnd)) return missing;
    const next = end < fileEnd ? this.#next() : null;
    const isNextThere = next !== null && behindHeld(parts, next.frame) > next.frame;
    return end >= fileEnd || isNextThere ? Number.POSITIVE_INFINITY : end;
  }

  #next(): Place | null {
    return turn(this.state.passes, this.state.place);
  }

  /** Answers whether anything was to be heard of the stretch that ends. */
  #turn(end: number): boolean {
    const { state } = this;
    const { stretch, frame } = state.place;
    const from = state.passes.stretches[stretch]?.from ?? 0;
    const isEmpty = end <= from;
    const next = isEmpty ? passBy(state.passes, stretch) : this.#next();
    state.turns += 1;
    // The voice may be further: it was silent, and only now the file's end is known.
    if (next) state.place = { ...next, frame: next.frame + frame - Math.max(from, end) };
    else state.ended = true;
    return !isEmpty;
  }

  /** The sound breaks off `soundLeft` frames behind `at`. */
  #fadeEdge(soundLeft: number, at: number, count: number): void {
    let { edge } = this.state;
    for (let i = 0; i < count; i += 1) {
      const rising = Math.min(1, edge + 1 / FADE_FRAMES);
      edge = Math.max(0, Math.min(rising, (soundLeft - i) / FADE_FRAMES));
      left[at + i] = (left[at + i] as number) * edge;
      right[at + i] = (right[at + i] as number) * edge;
    }
    this.state.edge = edge;
  }
}
