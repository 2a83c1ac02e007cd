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

const state = request<Result<Omit<AuthorityState, 'ok'>>>();

export const audioAuthorityRequests = {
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
};
