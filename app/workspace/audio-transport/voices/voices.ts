import type { VoicePlace } from '../../../bridge/requests/passes';
import { enter, PASS_RATE, toFrame } from '../../../morvane-core/sound/passes';
import type { ActiveCue } from '../../playback';
import {
  asPlayed,
  type CuePasses,
  getCuePasses,
  getHeardBefore,
  type Heard,
  NOTHING_HEARD,
} from '../../show-model';
import type { Voice } from '..';
import { Holdings } from '../holdings';
import { WAITING } from './voice-state';

/** What a voice plays from a second of its media on. */
export interface Entry {
  /** That second, or the first one behind it that the cue plays. */
  startSeconds: number;
  passes: CuePasses;
  /** What counts as heard before. */
  heard: Heard;
  /** What the cue plays from its beginning on, as text: most edits leave it as it is. */
  plan: string;
}

/** The sound of a running cue, from the first step of its start until it is finalised. */
export class CueVoice implements Voice, Entry {
  readonly holdings = new Holdings();
  /** The engine knows the voice, and takes levels for it. */
  loaded = false;
  /** Changed by `VoiceControl` alone. */
  state = WAITING;
  /**
   * What is asked and fetched for the place where the voice is, or is on its way to. The next seek
   * ends this.
   */
  stay = new Holdings();
  /** What the engine was told to play last. */
  startSeconds = 0;
  passes: CuePasses;
  heard = NOTHING_HEARD;
  plan = '';
  /** Where the voice stood when the engine was asked last, on its present passes. */
  lastPlace: VoicePlace | null = null;
  /** Ends the wait for the end of the sound. */
  endTimer = () => {};
  /** Resolves when the engine holds the voice no more. */
  gone: Promise<void> = Promise.resolve();

  constructor(
    readonly active: ActiveCue,
    readonly engine: Voice['engine'],
    readonly id: number,
    /** When the start was asked for, by the page's clock. */
    readonly startedAt: number,
  ) {
    this.passes = getCuePasses(asPlayed(active), active);
    this.holdings.own(() => this.endTimer());
    this.holdings.own(() => this.stay.end());
  }

  entryAt(seconds: number): Entry {
    const cue = asPlayed(this.active);
    const heard = getHeardBefore(cue, seconds);
    const passes = getCuePasses(cue, this.active, heard);
    const startSeconds = enter(passes, toFrame(seconds)).frame / PASS_RATE;
    return { startSeconds, passes, heard, plan: this.planNow };
  }

  /** What the cue plays of its file now; `plan` is what the engine was told. */
  get planNow(): string {
    return JSON.stringify(getCuePasses(asPlayed(this.active), this.active));
  }

  /** Gives up what is on its way for the place where the voice is. */
  leave(): void {
    this.stay.end();
    this.stay = new Holdings();
  }

  /** Names the decoder that goes on through the voice's file, when that is long. */
  get stream(): string {
    return `cue-${this.id}`;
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
