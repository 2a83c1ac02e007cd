import { enter, PASS_RATE, toFrame } from '../../../morvane-core/sound/passes';
import type { ActiveCue } from '../../playback';
import { type CuePasses, getCuePasses, getHeardBefore, NOTHING_HEARD } from '../../show-model';
import type { Voice } from '..';
import { Holdings } from '../holdings';

/** The sound of a running cue, from the first step of its start until it is finalised. */
export class CueVoice implements Voice {
  readonly holdings = new Holdings();
  /** The engine knows it, and takes levels for it. */
  loaded = false;
  /** Playback has let it sound; a paused one waits for its resume all the same. */
  released = false;
  paused = false;
  /** The second of the media at which it waits for its release, or was moved to. */
  startSeconds = 0;
  /** What the engine was told to play last, and what was heard before. */
  passes: CuePasses;
  heard = NOTHING_HEARD;
  /** What the cue plays from its beginning on, as text: most edits leave it as it is. */
  plan = '';
  /** Goes up with every seek, so that what was begun for an older place is dropped. */
  moves = 0;
  /** Nobody waits for the end of its sound any more. */
  endTimer = () => {};
  /** Resolves when the engine holds it no more. */
  gone: Promise<void> = Promise.resolve();

  constructor(
    readonly active: ActiveCue,
    readonly engine: Voice['engine'],
    readonly id: number,
    /** When the start was asked for, by the page's clock. */
    readonly startedAt: number,
  ) {
    this.passes = getCuePasses(active.cue, active);
    this.holdings.own(() => this.endTimer());
  }

  /** From this second of the media on, or from the first one behind it that the cue plays. */
  enter(seconds: number): void {
    const { cue } = this.active;
    this.notePlan();
    this.heard = getHeardBefore(cue, seconds);
    this.passes = getCuePasses(cue, this.active, this.heard);
    this.startSeconds = enter(this.passes, toFrame(seconds)).frame / PASS_RATE;
  }

  /** Notes what the cue plays of its file now. Answers whether that has changed. */
  notePlan(): boolean {
    const before = this.plan;
    this.plan = JSON.stringify(getCuePasses(this.active.cue, this.active));
    return this.plan !== before;
  }

  /** Names the decoder that goes on through its file, when that is long. */
  get stream(): string {
    return `cue-${this.id}`;
  }

  get sounds(): boolean {
    return this.released && !this.paused;
  }
}

/** Which running cues have a voice. A voice's number is never used again. */
export class Voices {
  readonly #voices = new Map<ActiveCue, CueVoice>();
  #lastId = 0;

  create(active: ActiveCue, engine: Voice['engine'], now: number): CueVoice {
    this.#lastId += 1;
    const voice = new CueVoice(active, engine, this.#lastId, now);
    this.#voices.set(active, voice);
    return voice;
  }

  get(active: ActiveCue): CueVoice | null {
    return this.#voices.get(active) ?? null;
  }

  /** Gives back all that the voice has taken. */
  end(voice: CueVoice): void {
    if (this.#voices.get(voice.active) === voice) this.#voices.delete(voice.active);
    voice.holdings.end();
  }

  endAll(): void {
    for (const voice of [...this.#voices.values()]) this.end(voice);
  }
}
