import { deviceOptions, type FoundDevices, findDeviceOption } from './device-options';
import { type AudioSettings, listOf } from './profiles';

/**
 * Gives each profile what its device now tells of itself. A device that was plugged in anew may
 * have another id; one that is gone stays the profile's. The rate remains as it was chosen.
 */
export function reconcileAudioProfilesWithDevices(audio: AudioSettings, found: FoundDevices): void {
  for (const type of ['output', 'input'] as const) {
    const profiles = audio[listOf[type]];
    // All are looked for before the first one changes: several may have the same device.
    const devices = profiles.map((profile) => {
      const options = deviceOptions(type, profile, { engine: audio.engine, profiles, found });
      return findDeviceOption(options, profile);
    });
    for (const [at, profile] of profiles.entries()) {
      const device = devices[at];
      if (device?.status !== 'Ready') continue;
      const { sampleRate: _, ...binding } = device.binding;
      Object.assign(profile, binding);
    }
  }
}
