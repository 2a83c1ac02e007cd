import type { ActiveCue } from '../playback';
import type { Needs } from '../services';
import type { Cue } from '../show-model';
import { type AudioConfigurations, createAudioConfigurations } from './configuration';
import { createCycle } from './cycle';
import { createDecodeCache } from './decode-cache';
import { createDispatch } from './dispatch';
import { createEngineChoice } from './engine-choice';
import { Holdings } from './holdings';
import { createLongAudio } from './long-audio';
import { openPageSound, type PageSound } from './page-sound';
import { createPcmDiagnostics, type RequestPcmDiagnostics } from './pcm-diagnostics';
import { createPlaybackAuthority } from './playback-authority';
import { formatPreparationReport } from './preparation-report';
import { createPreparationWindow } from './preparation-window';
import { createPreparations } from './preparations';
import { createStartVoice } from './start-voice';
import { createOutputStream } from './stream';
import { createVoiceRequests } from './voice-requests';
import { Voices } from './voices';

/**
 * Brings cues to the native sound engines: one voice a cue, all on one stream.
 *
 * While a cue sounds, the transport keeps playback's clock right (`setMediaSeconds`), repeats its
 * loop, and reports the end of its media (`finishCueWithPostWait`).
 */
export interface Transport {
  /** What plays the cue's sound: a native engine, or the page's own player. */
  getCuePlaybackAuthority(cue: Cue): Promise<'native' | 'standard'>;
  /**
   * Readies the cue's sound at this second of its media, at its levels and silent until `release`.
   * Rejects with what is wrong, or when the cue was stopped meanwhile, and holds nothing then.
   */
  startNative(active: ActiveCue, atSeconds: number): Promise<void>;
  /**
   * Lets readied cues sound, all from the same frame on, and resolves when they do. A cue that is
   * paused by then sounds from its resume on. Rejects when the engine refuses.
   */
  release(ready: readonly ActiveCue[]): Promise<void>;
  /** Resolves when the sound stands still; its loop and its end wait for the resume. */
  pause(active: ActiveCue): Promise<void>;
  /** Goes on where the sound stands. One that waits for its `release` goes on waiting. */
  resume(active: ActiveCue): Promise<void>;
  /** Moves the sound, paused or not, to this second of its media; of several seeks the latest counts. */
  seek(active: ActiveCue, seconds: number): Promise<void>;
  /** The second of the media at which the sound is, or stands in a pause; null when it is over. */
  getSeconds(active: ActiveCue): Promise<number | null>;
  /** The cue's loop was let go: it ends with this pass. */
  releaseLoop(active: ActiveCue): void;
  /** Ends the cue's sound, ready or not, and gives back all that it held. Never rejects. */
  finalizeNativeAudioPlayback(active: ActiveCue): Promise<void>;
  /** The voice that the cue's levels go to; null while it has none. */
  getVoice(active: ActiveCue): Voice | null;

  /** The sound of the cue's file for the page itself, apart from the show. */
  openPageSound(cue: Cue): PageSound;

  /** Keeps ready what GO plays next. Call it when that may have changed. */
  scheduleNativeAudioPreparationCandidates(reason: string, how?: { immediate?: true }): void;
  /** Plans for cues that start together, and keeps them ready to start again until the returned end. */
  reserveLaunch(cues: readonly Cue[]): () => void;
  /** Gives back everything that is ready and readies nothing more, since the show goes. */
  releaseAllNativeAudioPreparations(reason: string): Promise<void>;
  /** Readies the first cues of a new show and goes on from there. */
  initializeNativeAudioPreparationAfterProjectLoad(): Promise<void>;

  /** Notes in a cue that the page itself plays whether a native engine could have. */
  requestPcmDiagnostics: RequestPcmDiagnostics;

  readonly configurations: AudioConfigurations;
  /** What is ready and what memory it takes, as a text for the diagnostics. */
  getPreparationReport(): Promise<string>;

  /** Resolves when engine and device can play; rejects with what is wrong. */
  ensureAudioRuntimeReady(reason: string): Promise<void>;
  /**
   * Has the stream run for sound that is no cue's voice, such as timecode, and keeps it where it is
   * until the end. `ready` rejects with what is wrong.
   */
  holdStream(): { ready: Promise<Voice['engine']>; end(): void };
  /** The next start checks engine and device again. */
  invalidateAudioRuntimeReady(reason: string): void;
  /** Closes the stream and forgets every voice, once nothing runs. */
  closeStream(reason: string): Promise<void>;
  /** Lets go of the ASIO driver. */
  hardResetAsioRuntime(reason: string): Promise<void>;
}

export type { PageSound } from './page-sound';

export interface Voice {
  engine: 'wasapi' | 'asio';
  /** From 1, never used again. */
  id: number;
}

export function createTransport(
  services: Needs<
    | 'bridge'
    | 'clock'
    | 'settings'
    | 'show'
    | 'playback'
    | 'transport'
    | 'mixer'
    | 'media'
    | 'control'
    | 'log'
    | 'watchdogLog'
  >,
): Transport {
  const voices = new Voices();
  const requests = createVoiceRequests(services);
  const preparations = createPreparations(services);
  const stream = createOutputStream(services);
  const longAudio = createLongAudio(services, preparations, requests);
  const cycle = createCycle(services, requests, longAudio);
  const window = createPreparationWindow(services, preparations, stream);
  const decodeCache = createDecodeCache(services);
  const dispatch = createDispatch(services, {
    stream,
    preparations,
    decodeCache,
    startVoice: createStartVoice(services, requests, longAudio),
    isForcedBounded: window.isForcedBounded,
  });

  return {
    getCuePlaybackAuthority: createEngineChoice(services),
    ...createPlaybackAuthority(services, { stream, voices, requests, longAudio, cycle, dispatch }),
    getVoice: (active) => voices.get(active),
    openPageSound: (cue) => openPageSound(cue, preparations, decodeCache),

    scheduleNativeAudioPreparationCandidates: window.scheduleNativeAudioPreparationCandidates,
    reserveLaunch: window.reserveLaunch,
    releaseAllNativeAudioPreparations: window.releaseAllNativeAudioPreparations,
    initializeNativeAudioPreparationAfterProjectLoad:
      window.initializeNativeAudioPreparationAfterProjectLoad,

    requestPcmDiagnostics: createPcmDiagnostics(services),
    configurations: createAudioConfigurations(services),
    async getPreparationReport() {
      const reply = await services.bridge.getNativeAudioPreparationStats();
      const stats = reply.ok ? reply.result : { error: reply.error.message };
      return formatPreparationReport([...window.entries], stats);
    },

    async ensureAudioRuntimeReady() {
      const holdings = new Holdings();
      await stream.join('', holdings).finally(() => holdings.end());
    },
    holdStream() {
      const holdings = new Holdings();
      const ready = stream.join('', holdings).then(() => stream.engine);
      return { ready, end: () => holdings.end() };
    },
    invalidateAudioRuntimeReady: stream.invalidate,
    async closeStream() {
      voices.endAll();
      decodeCache.clear();
      await stream.close();
    },
    async hardResetAsioRuntime() {
      await services.bridge.stopAsioStream();
    },
  };
}
