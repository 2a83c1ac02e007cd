import type { ActiveCue } from '../playback';
import type { Cue } from '../show-model';

/**
 * Brings cues to the native sound engines: one voice a cue, all on one stream.
 *
 * While a cue sounds, the transport keeps playback's clock right (`setMediaSeconds`), repeats its
 * loop, and reports the end of its media (`finishCueWithPostWait`).
 */
export interface Transport {
  /** What plays the sound of cues: the selected native engine, or the page's own player. */
  getCuePlaybackAuthority(): 'native' | 'standard';
  /**
   * Readies the cue's sound at this second of its media, at its levels and silent until `begin`.
   * Rejects with what is wrong, or when the cue was stopped meanwhile, and holds nothing then.
   */
  startNative(active: ActiveCue, atSeconds: number): Promise<void>;
  /**
   * Lets readied cues sound, all from the same frame on, and resolves when they do. A cue that is
   * paused by then sounds from its resume on. Rejects when the engine refuses.
   */
  begin(ready: readonly ActiveCue[]): Promise<void>;
  /**
   * Resolves when the sounds stand still, all on the same frame; their loops and ends wait for the
   * resume.
   */
  pause(actives: readonly ActiveCue[]): Promise<void>;
  /**
   * Lets the sounds go on from the same frame on, each where it stands. A sound that is on its way
   * to another place goes on from there, and one that waits for its `begin` goes on waiting.
   */
  resume(actives: readonly ActiveCue[]): Promise<void>;
  /**
   * Moves the sounds, paused or not, all on the same frame; of several seeks the latest counts.
   * Until the last sound is decoded at its new place, all play on where they are. After 2 s the
   * others no longer wait: a late sound is moved with them, and heard as soon as it is there. Calls
   * `asTheyMove` in that very moment, also when nothing has to be moved.
   */
  seek(places: readonly MediaPlace[], asTheyMove?: () => void): Promise<void>;
  /**
   * The second of the media at which the sound is, or stands in a pause; null when it is over, or on
   * its way to another place.
   */
  getSeconds(active: ActiveCue): Promise<number | null>;
  /** The cue's loop was let go: it ends with this pass. */
  releaseLoop(active: ActiveCue): void;
  /** Ends the cue's sound, ready or not, and gives back all that it held. Never rejects. */
  finalizeNativeAudioPlayback(active: ActiveCue): Promise<void>;
  /** The voice that the cue's levels go to; null while it has none. */
  getVoice(active: ActiveCue): Voice | null;

  /** The sound of the cue's file for the page itself, apart from the show. */
  openPageSound(cue: Cue): PageSound;

  /** From now on keeps ready what GO plays next, whatever the operator selects or changes. */
  followShow(): void;
  /** Looks again what plays next. To be called when that has changed without an edit. */
  scheduleNativeAudioPreparationCandidates(reason: string, how?: { immediate?: true }): void;
  /** Plans for cues that start together, and keeps them ready to start again until the returned end. */
  reserveLaunch(cues: readonly Cue[]): () => void;
  /** Gives back everything that is ready and readies nothing more, since the show goes. */
  releaseAllNativeAudioPreparations(reason: string): Promise<void>;
  /** Readies the first cues of a new show and goes on from there. */
  initializeNativeAudioPreparationAfterProjectLoad(): Promise<void>;

  /** Notes in a cue that the standard engine plays what a native engine would have been given. */
  notePcmProbe(cue: Cue): void;

  /** What is ready or on its way there for the next GO. */
  getPreparations(): readonly CuePreparation[];
  /** What is ready and what memory it takes, as a text for the diagnostics. */
  getPreparationReport(): Promise<string>;

  /**
   * Has the stream run for sound that is no cue's voice, such as timecode, and keeps it where it is
   * until the end. `ready` rejects with what is wrong.
   */
  holdStream(): { ready: Promise<Voice['engine']>; end(): void };
  /** The next start checks engine and device again. */
  invalidateAudioRuntimeReady(reason: string): void;
  /** Closes the stream and forgets every voice, once nothing runs. */
  closeStream(): Promise<void>;
  /** Lets go of the ASIO driver. */
  hardResetAsioRuntime(reason: string): Promise<void>;
}

export interface MediaPlace {
  active: ActiveCue;
  /** In the cue's media. */
  seconds: number;
}

export interface Voice {
  engine: 'wasapi' | 'asio';
  /** From 1, never used again. */
  id: number;
}

export interface CuePreparation {
  /** Of several cues with the same sound, the one for which the sound was readied. */
  cueId: string;
  state: 'preparing' | 'ready' | 'failed';
  error: string;
  /** How much of the sound is held, and why. */
  plan: object;
}

/** The sound of a cue's file for the page itself, frame by frame as the engines play it. */
export interface PageSound {
  /** Two channels, interleaved. Fewer frames at the end of the file. */
  read(fromFrame: number, frames: number): Promise<Float32Array>;
  letGo(): void;
}
