import type { AnyRecord } from '../../bridge/request';
import type {
  AudioEngine,
  AuthorityState,
  PlaybackDecision,
} from '../../bridge/requests/audio-authority';
import { errorText } from '../error-text';

const AUDIO_ENGINE = {
  standard: 'standard',
  wasapiShared: 'wasapi-shared',
  asio: 'asio',
} as const satisfies Record<string, AudioEngine>;

const PHASE = 'Audio playback authority';
const STANDARD = {
  decision: 'standard-audible',
  useNative: false,
  allowStandardAudible: true,
} as const;

/**
 * Which engine is selected and how native playback fares, for diagnostics alone: what makes a cue
 * heard is decided by the workspace, and nobody acts on the decisions made here.
 */
export interface AudioPlaybackAuthority {
  getState(): State;
  setSelectedEngine(engine: string): State;
  setNativeReady(ready: boolean, detail?: AnyRecord): State;
  markNativeFailure(error: unknown, detail?: AnyRecord): State;
  /** The cue's engine, else the selected one, which it then is. */
  decidePlayback(cue: AnyRecord): Decision;
}

type State = AuthorityState & { ok: true };
type Decision = PlaybackDecision & { ok: true; engine: AudioEngine };

interface AuthorityOptions {
  /** Hears of every change but that of a decision. */
  watchdog?(entry: AnyRecord): void;
  date(): Date;
}

export function createAudioPlaybackAuthority(options: AuthorityOptions): AudioPlaybackAuthority {
  const state = {
    selectedEngine: AUDIO_ENGINE.standard as AudioEngine,
    nativeReady: false,
    fallbackActive: false,
    lastError: '',
  };
  const getState = (): State => ({
    ok: true,
    phase: PHASE,
    ...state,
    mp3Only: true,
    videoUntouched: true,
  });

  function changed(event: string, detail: AnyRecord): State {
    const at = options.date().toISOString();
    options.watchdog?.({ type: 'audio-authority', event, phase: PHASE, ...state, at, ...detail });
    return getState();
  }

  return {
    getState,

    setSelectedEngine(text) {
      const engine = normalizeEngine(text);
      Object.assign(state, { selectedEngine: engine, fallbackActive: false });
      return changed('engine-selected', { engine });
    },

    setNativeReady(ready, detail = {}) {
      state.nativeReady = ready;
      if (ready) Object.assign(state, { fallbackActive: false, lastError: '' });
      else state.lastError = String(detail.error || detail.reason || state.lastError);
      return changed(ready ? 'native-ready' : 'native-not-ready', detail);
    },

    markNativeFailure(failure, detail = {}) {
      const error = messageOf(failure) || 'Native WASAPI failed';
      Object.assign(state, { nativeReady: false, fallbackActive: true, lastError: error });
      return changed('native-fallback', { error, ...detail });
    },

    decidePlayback(cue) {
      const engine = normalizeEngine(
        cue.selectedAudioEngine || cue.audioEngine || state.selectedEngine,
      );
      state.selectedEngine = engine;
      return { ok: true, ...decide(cue, engine), engine };
    },
  };
}

function normalizeEngine(engine: unknown): AudioEngine {
  const name = String(engine ?? '')
    .trim()
    .toLowerCase();
  if (/^(native-)?asio$/.test(name)) return AUDIO_ENGINE.asio;
  if (/^(native-)?wasapi(-shared)?$/.test(name)) return AUDIO_ENGINE.wasapiShared;
  return AUDIO_ENGINE.standard;
}

function decide(cue: AnyRecord, engine: AudioEngine): PlaybackDecision {
  if (engine === 'standard') return { ...STANDARD, reason: 'standard-selected' };
  if (engine === 'asio') {
    return {
      decision: 'asio-probe-only-silent',
      useNative: false,
      allowStandardAudible: false,
      silent: true,
      reason: 'native-asio-selected-playback-not-active-yet',
    };
  }
  const type = String(cue.type ?? '')
    .trim()
    .toLowerCase();
  if (type === 'video') return { ...STANDARD, reason: 'video-plays-on-the-standard-engine' };
  if (type !== 'audio' || extensionOf(cue) !== 'mp3') {
    return { ...STANDARD, reason: 'only-mp3-plays-on-the-native-engine' };
  }
  return {
    decision: 'native-audible',
    useNative: true,
    allowStandardAudible: false,
    reason: 'native-wasapi-shared-selected-mp3',
  };
}

function extensionOf(cue: AnyRecord): string {
  const source = cue.file || cue.path || cue.src || cue.source || cue.target || cue.name || '';
  const name = String(source)
    .replace(/[?#].*/s, '')
    .toLowerCase();
  return name.includes('.') ? name.slice(name.lastIndexOf('.') + 1) : '';
}

function messageOf(failure: unknown): string {
  const { message } = (failure ?? {}) as { message?: unknown };
  return String(message || (failure ? errorText(failure) : ''));
}
