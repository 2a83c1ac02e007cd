import type { VoiceEq } from '../../../../bridge/requests/voices';
import { enter, type Passes } from '../../../../morvane-core/sound/passes';
import { GainMatrix } from './gain-matrix';
import type { MonitorWriter } from './monitor';
import { type Pcm, PcmQueue } from './pcm-queue';
import { peakingCoefficients } from './peaking-filter';
import { Strand } from './strand';
import { inReport } from './voice-report';

export interface Load {
  pcm: Pcm;
  /** The frame of the file with which `pcm` begins, and the voice too. */
  from: number;
  /** The file ends with `pcm`. */
  last: boolean;
  /** For outputs 1 and 2, until the voice gets its own levels. */
  gain: number;
  /** The voice waits until it is released or resumed. */
  armed: boolean;
  /** `REPORT_LENGTH` numbers, which others may read. */
  report: Float64Array;
}

/** One cue's sound. Where it breaks off, a copy of it is handed to `leave`, to fade out there. */
export class Voice {
  running = false;
  /** Levels were set since the load. Until then the voice waits at its first frame. */
  levelled = false;
  #strand: Strand;
  #report: Float64Array;
  #sounding = false;

  constructor(
    load: Load,
    readonly leave: (strand: Strand) => void,
  ) {
    this.#strand = new Strand(new PcmQueue(), new GainMatrix());
    this.#report = load.report;
    this.load(load);
  }

  /** Takes other sound. The voice keeps its levels and equaliser, but a gain of 0 silences it. */
  load({ pcm, from, last, gain, report }: Load): void {
    this.breakOff();
    const { gains, eq, monitor } = this.#strand;
    this.#strand = new Strand(new PcmQueue(), gains);
    this.#strand.eq = eq;
    this.#strand.monitor = monitor;
    this.#strand.pcm.append(pcm, from, last);
    this.#strand.goTo({ stretch: 0, frame: from, made: 0 });
    if (gain === 0) this.levelled = false;
    if (!this.levelled) gains.set([gain], [0, gain], 0);
    this.running = false;
    this.#report = report;
    this.#tell();
  }

  /** More of the file; the pieces that begin with the frames in `gone` are needed no longer. */
  append(pcm: Pcm, from: number, last: boolean, gone: readonly number[]): void {
    this.#strand.pcm.drop(gone);
    this.#strand.pcm.append(pcm, from, last);
  }

  start(): void {
    if (this.running) return;
    this.running = true;
    if (this.#strand.begun) this.#strand.fadeIn();
  }

  pause(): void {
    this.breakOff();
    this.running = false;
  }

  /**
   * Plays these passes from now on, from this frame or from where the voice stands. Its report then
   * has `number`. What isn't held yet sounds from where the voice is by then.
   */
  setPasses(passes: Passes, frame: number | null, number: number): void {
    const { place } = this.#strand;
    const next = enter(passes, frame ?? place.frame);
    const { sounding } = this;
    const jumps = frame !== null || next.frame !== place.frame;
    const hasEnvelope = (passes.envelope ?? this.#strand.passes.envelope) !== undefined;
    if (sounding && (jumps || hasEnvelope)) this.#crossFade();
    else if (jumps && this.running) this.#strand.startAfresh();
    this.#strand.passes = passes;
    this.#strand.goTo(next);
    this.#report[inReport.order] = number;
    this.#tell();
  }

  setLevels(left: ArrayLike<number>, right: ArrayLike<number>, rampFrames: number): void {
    // A voice that was started goes on from the levels that it waited with, also before its first
    // frame.
    const isAtRest = !this.sounding && !(this.running && this.levelled);
    this.#strand.gains.set(left, right, isAtRest ? 0 : rampFrames);
    this.levelled = true;
  }

  setEq(band: Partial<VoiceEq>): void {
    const eq = peakingCoefficients(band);
    const { sounding } = this;
    if (sounding && (eq || this.#strand.eq)) this.#crossFade();
    this.#strand.setEq(eq, sounding);
  }

  watch(monitor: MonitorWriter): void {
    this.#strand.monitor = monitor;
  }

  get sounding(): boolean {
    return this.#sounding;
  }

  /** What was heard until now fades out by itself; the voice is at rest. */
  breakOff(): void {
    if (this.#sounding) this.leave(this.#strand.fadingCopy());
    this.#sounding = false;
  }

  /** What changes now takes over from the sound as it was until now. */
  #crossFade(): void {
    this.breakOff();
    this.#strand.fadeIn();
    this.#sounding = true;
  }

  /** Stands still, and fades in when it is played on. */
  hold(): void {
    if (!this.#sounding) return;
    this.breakOff();
    this.#strand.fadeIn();
  }

  /** The device has stopped, so nothing needs to fade out. */
  halt(): void {
    this.#sounding = false;
  }

  play(count: number, outputs: Float64Array[]): void {
    this.#sounding = this.#strand.play(count, outputs) > 0;
    this.#tell();
  }

  #tell(): void {
    const { place, turns, ended } = this.#strand;
    this.#report[inReport.frame] = place.frame;
    this.#report[inReport.stretch] = place.stretch;
    this.#report[inReport.made] = place.made;
    this.#report[inReport.turns] = turns;
    this.#report[inReport.ended] = ended ? 1 : 0;
  }
}
