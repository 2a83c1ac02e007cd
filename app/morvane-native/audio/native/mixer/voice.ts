import type { VoiceEq } from '../../../../bridge/requests/voices';
import { enter, type Passes } from '../../../../morvane-core/sound/passes';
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

/** All that is known of a voice at one frame. It is copied whole. */
interface VoiceState {
  readonly strand: Strand;
  running: boolean;
  /** Levels were set since the load. Until then the voice waits at its first frame. */
  levelled: boolean;
  sounding: boolean;
  readonly report: Float64Array;
  /** The number of the last order that moved it. */
  order: number;
}

/** Field by field, as in a strand. */
const copyOf = (state: VoiceState): VoiceState => ({
  strand: state.strand.copy(),
  running: state.running,
  levelled: state.levelled,
  sounding: state.sounding,
  report: state.report,
  order: state.order,
});

/** One cue's sound. Where it breaks off, a copy of it is handed to `leave`, to fade out there. */
export class Voice {
  private constructor(
    readonly leave: (strand: Strand) => void,
    readonly state: VoiceState,
  ) {}

  static of(load: Load, leave: (strand: Strand) => void): Voice {
    const strand = Strand.of(new PcmQueue());
    const { report } = load;
    const atRest = { running: false, levelled: false, sounding: false, order: 0 };
    return new Voice(leave, { strand, report, ...atRest }).withSound(load);
  }

  /** Only orders change a voice at rest, so that one needs no copy. */
  copy(): Voice {
    if (!this.state.running) return this;
    return new Voice(this.leave, copyOf(this.state));
  }

  /** The voice with other sound. It keeps its levels and equaliser, but a gain of 0 silences it. */
  withSound({ pcm, from, last, gain, report }: Load): Voice {
    this.breakOff();
    const strand = this.state.strand.withSound(new PcmQueue());
    strand.pcm.append(pcm, from, last);
    strand.state.place = { stretch: 0, frame: from, made: 0 };
    const levelled = gain !== 0 && this.state.levelled;
    if (!levelled) strand.setGains([[gain], [0, gain]], 0);
    const atRest = { running: false, sounding: false, order: 0 };
    return new Voice(this.leave, { ...this.state, ...atRest, strand, levelled, report });
  }

  start(): void {
    const { state } = this;
    if (state.running) return;
    state.running = true;
    if (state.strand.state.begun) state.strand.fadeIn();
  }

  /** Goes on with the voices that it was started with, also while its own sound isn't there yet. */
  keepPace(): void {
    this.state.strand.state.begun = true;
  }

  pause(): void {
    this.breakOff();
    this.state.running = false;
  }

  /**
   * Plays these passes from now on, from this frame or from where the voice stands. Its report then
   * has `number`. What isn't held yet sounds from where the voice is by then.
   */
  setPasses(passes: Passes, frame: number | null, number: number): void {
    const { strand, sounding, running } = this.state;
    const before = strand.copy();
    const { place } = before.state;
    const next = enter(passes, frame ?? place.frame);
    const jumps = frame !== null || next.frame !== place.frame;
    const hasEnvelope = (passes.envelope ?? before.state.passes.envelope) !== undefined;
    strand.goTo(passes, next);
    if (sounding && (jumps || hasEnvelope || strand.breaksOff)) this.#crossFade(before);
    else if (jumps && running) strand.startAfresh();
    this.state.order = number;
  }

  setLevels(left: ArrayLike<number>, right: ArrayLike<number>, rampFrames: number): void {
    const { strand, sounding, running, levelled } = this.state;
    // A voice that was started goes on from the levels that it waited with, also before its first
    // frame.
    const isAtRest = !sounding && !(running && levelled);
    strand.setGains([left, right], isAtRest ? 0 : rampFrames);
    this.state.levelled = true;
  }

  setEq(band: Partial<VoiceEq>): void {
    const eq = peakingCoefficients(band);
    const { strand, sounding } = this.state;
    if (sounding && (eq || strand.state.eq)) this.#crossFade(strand);
    strand.setEq(eq, sounding);
  }

  watch(monitor: MonitorWriter): void {
    this.state.strand.state.monitor = monitor;
  }

  /** What was heard until now fades out by itself; the voice is at rest. */
  breakOff(): void {
    if (this.state.sounding) this.leave(this.state.strand.fadingCopy());
    this.state.sounding = false;
  }

  /** What changes now takes over from the sound as it was `before`. */
  #crossFade(before: Strand): void {
    this.leave(before.fadingCopy());
    this.state.strand.fadeIn();
  }

  /** Stands still, and fades in when it is played on. */
  hold(): void {
    if (!this.state.sounding) return;
    this.breakOff();
    this.state.strand.fadeIn();
  }

  /** The device has stopped, so nothing needs to fade out. */
  halt(): void {
    this.state.sounding = false;
  }

  play(count: number, outputs: Float64Array[]): void {
    this.state.sounding = this.state.strand.play(count, outputs) > 0;
  }

  /** Tells others where the voice stands. */
  tell(): void {
    const { strand, report, order } = this.state;
    const { place, turns, ended, monitor, listened } = strand.state;
    report[inReport.frame] = place.frame;
    report[inReport.stretch] = place.stretch;
    report[inReport.made] = place.made;
    report[inReport.turns] = turns;
    report[inReport.ended] = ended ? 1 : 0;
    report[inReport.order] = order;
    monitor?.show(listened);
  }
}
