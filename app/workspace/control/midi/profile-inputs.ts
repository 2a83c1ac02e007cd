import { resolveNativeMidiDeviceByIdOrName } from '../../../morvane-core/control/midi-device';
import { createPressReader } from '../../../morvane-core/control/midi-press';
import { findListeningProfile } from '../../../morvane-core/control/midi-readiness';
import type { MidiInputMessage } from '../../../morvane-core/control/shortcuts';
import type { DeepReadonly } from '../../../morvane-core/deep-readonly';
import { midiProfiles } from '../../../morvane-core/settings/midi-profiles';
import type { MidiProfile } from '../../../morvane-core/settings/profiles';
import type { Needs } from '../../services';
import type { MidiConsumer } from './refresh';

type Profile = DeepReadonly<MidiProfile>;

interface ProfileInputs extends MidiConsumer {
  /** The profiles that listen to this input. */
  profilesAt(deviceId: string): readonly Profile[];
}

/** Hands on each press that the MIDI profiles hear, with those that listen to its input. */
export function createProfileInputs(
  services: Needs<'clock' | 'settings'>,
  hear: (message: MidiInputMessage, profiles: readonly Profile[]) => void,
): ProfileInputs {
  const readPress = createPressReader(services.clock);
  let profilesByDevice = new Map<string, Profile[]>();
  const profilesAt = (deviceId: string) => profilesByDevice.get(deviceId) ?? [];
  const receiving = () => {
    const profiles = midiProfiles(services.settings.document.control.midi);
    return profiles.filter(({ id }) => findListeningProfile(id, profiles).profile);
  };

  return {
    name: 'control',
    isNeeded: () => receiving().length > 0,
    choose(inputs) {
      profilesByDevice = new Map();
      for (const profile of receiving()) {
        const { inputId, inputName } = profile;
        const device = resolveNativeMidiDeviceByIdOrName(inputs, inputId, inputName);
        if (!device) continue;
        profilesByDevice.set(device.id, [...(profilesByDevice.get(device.id) ?? []), profile]);
      }
      return [...profilesByDevice.keys()];
    },
    profilesAt,
    hear(message) {
      const press = readPress(message);
      if (press) hear(press, profilesAt(message.deviceId));
    },
  };
}
