import { text } from '../../bridge/arguments';
import type { Handlers } from '../../bridge/operations';
import type { AnyRecord } from '../../bridge/request';
import type { AudioEngine, AuthorityState } from '../../bridge/requests/audio-authority';
import type { PlaybackDecision } from '../../bridge/requests/console';

const PHASE = 'Audio playback authority';

/**
 * Keeps which engine the workspace plays on and what went wrong there last, for the diagnostics.
 * The workspace alone decides what makes a cue heard. `log` hears of every change.
 */
export function createPlaybackAuthority(log: (entry: AnyRecord) => void, date: () => Date) {
  const state: Omit<AuthorityState, 'ok' | 'phase'> = {
    selectedEngine: 'standard',
    nativeReady: false,
    lastError: '',
  };
  const getState = () => ({ ok: true, phase: PHASE, ...state }) as const;

  function change(event: string, next: Partial<typeof state>, detail: AnyRecord) {
    Object.assign(state, next);
    const at = date().toISOString();
    log({ type: 'audio-authority', event, phase: PHASE, ...state, at, ...detail });
    return getState();
  }

  const handlers = {
    getAudioAuthorityState: getState,
    setAudioAuthoritySelectedEngine(_from, name) {
      const engine = normalizeEngine(name);
      const fresh = { selectedEngine: engine, nativeReady: false, lastError: '' };
      return change('engine-selected', fresh, { engine });
    },
    setNativeWasapiAuthorityReady(_from, nativeReady, detail) {
      if (nativeReady) return change('native-ready', { nativeReady, lastError: '' }, detail);
      const lastError = text(detail.error || detail.reason || state.lastError);
      return change('native-not-ready', { nativeReady, lastError }, detail);
    },
    markNativeWasapiAuthorityFailure(_from, failure, detail) {
      const error = text(failure);
      return change(
        'native-failed',
        { nativeReady: false, lastError: error },
        { error, ...detail },
      );
    },
    decidePlaybackAuthority: (_from, cue) => ({
      ok: true,
      ...decide({ ...cue }, state.selectedEngine),
    }),
  } satisfies Partial<Handlers>;

  return { getState, handlers };
}

export type PlaybackAuthority = ReturnType<typeof createPlaybackAuthority>;

/** What makes this cue heard: its own engine if it names one, else the selected one. */
function decide(cue: AnyRecord, selected: AudioEngine): PlaybackDecision {
  const engine = normalizeEngine(cue.selectedAudioEngine || cue.audioEngine || selected);
  const holdsSound = /^\s*(audio|video)\s*$/i.test(text(cue.type));
  const useNative = engine !== 'standard' && holdsSound;
  return {
    decision: useNative ? 'native-audible' : 'standard-audible',
    useNative,
    allowStandardAudible: !useNative,
    reason: holdsSound ? `${engine}-selected` : 'no-sound-file',
    engine,
  };
}

function normalizeEngine(engine: unknown): AudioEngine {
  const name = text(engine).trim().toLowerCase();
  if (/^(native-)?asio$/.test(name)) return 'asio';
  return /^(native-)?wasapi(-shared)?$/.test(name) ? 'wasapi-shared' : 'standard';
}
