import { type AnyRecord, type Result, request } from '../request';

export type AudioEngine = 'standard' | 'wasapi-shared' | 'asio';

/** Which engine plays, and how native playback fares. */
export interface AuthorityState {
  ok: boolean;
  phase: string;
  selectedEngine: AudioEngine;
  /** It has played since it was selected, and nothing went wrong after that. */
  nativeReady: boolean;
  lastError: string;
}

export interface PlaybackDecision {
  decision: string;
  /** Play through the native voices. */
  useNative: boolean;
  /** The page's own player may be heard. */
  allowStandardAudible: boolean;
  reason: string;
  engine: AudioEngine;
}

const state = request<Result<Omit<AuthorityState, 'ok'>>>();

export const audioAuthorityRequests = {
  getAudioAuthorityState: request<AuthorityState>((lastError) => ({
    ok: false,
    phase: '',
    selectedEngine: 'standard',
    nativeReady: false,
    lastError,
  }))('morvane-audio-authority:get-state', () => []),
  setAudioAuthoritySelectedEngine: state(
    'morvane-audio-authority:set-selected-engine',
    (engine?: string) => [engine || 'standard'],
  ),
  setNativeWasapiAuthorityReady: state(
    'morvane-audio-authority:set-native-ready',
    (ready: boolean, detail?: AnyRecord) => [Boolean(ready), detail ?? {}],
  ),
  markNativeWasapiAuthorityFailure: state(
    'morvane-audio-authority:mark-native-failure',
    (error?: string, detail?: AnyRecord) => [error || 'Native WASAPI failure', detail ?? {}],
  ),
  decidePlaybackAuthority: request<Result<PlaybackDecision>>()(
    'morvane-audio-authority:decide-playback',
    (cue?: object) => [cue ?? {}],
  ),
};
