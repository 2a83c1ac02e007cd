import type { AudioEngine } from '../../morvane-core/settings/profiles';
import { normalizeAllAudioProfilesForEngine } from './asio-binding';
import { type AudioSettings, listOf } from './profiles';

/** Chooses the engine, and knows which devices outputs and inputs had under the other one. */
export interface DevicesByEngine {
  /** Each profile has its device again that it had when this engine was left, if it had one. */
  choose(audio: AudioSettings, engine: AudioEngine): void;
  forget(): void;
}

export function createDevicesByEngine(): DevicesByEngine {
  /** The profiles as they were when their engine was left. */
  const left = new Map<'drivers' | 'endpoints', AudioSettings>();
  const kindOf = (engine: AudioEngine) => (engine === 'asio' ? 'drivers' : 'endpoints');

  return {
    choose(audio, engine) {
      left.set(kindOf(audio.engine), structuredClone(audio));
      const before = left.get(kindOf(engine));
      audio.engine = engine;
      normalizeAllAudioProfilesForEngine(audio, engine);
      for (const list of Object.values(listOf)) {
        audio[list] = audio[list].map((profile) => {
          const had = before?.[list].find(({ id }) => id === profile.id);
          // All but the name belongs to the device.
          return had ? { ...structuredClone(had), name: profile.name } : profile;
        });
      }
    },
    forget: () => left.clear(),
  };
}
