import type { Handlers } from '../../bridge/operations';
import type { AudioPlaybackAuthority } from '../../morvane-core/sound/audio-playback-authority';

export const audioAuthorityHandlers = (authority: AudioPlaybackAuthority) =>
  ({
    'morvane-audio-authority:get-state': () => authority.getState(),
    'morvane-audio-authority:set-selected-engine': (_from, engine) =>
      authority.setSelectedEngine(engine),
    'morvane-audio-authority:set-native-ready': (_from, ready, detail) =>
      authority.setNativeReady(ready, detail),
    'morvane-audio-authority:mark-native-failure': (_from, error, detail) =>
      authority.markNativeFailure(error, detail),
    'morvane-audio-authority:decide-playback': (_from, cue) => authority.decidePlayback({ ...cue }),
  }) satisfies Partial<Handlers>;
