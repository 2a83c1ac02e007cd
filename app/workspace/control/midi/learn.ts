import { resolveNativeMidiDeviceByIdOrName } from '../../../morvane-core/control/midi-device';
import { midiProfiles } from '../../../morvane-core/settings/midi-profiles';
import { learnControl } from '../../../page/learn-control';
import type { Needs } from '../../services';
import type { MidiLearn } from '..';
import { listInputs } from './refresh';

export function createMidiLearn(
  services: Needs<'bridge' | 'settings' | 'inspector'>,
): MidiLearn['learnMidi'] {
  return async (profileId, learn, ended) => {
    const { bridge, settings, inspector } = services;
    const profiles = midiProfiles(settings.document.control.midi);
    const profile = profiles.find(({ id }) => id === profileId);
    const listed = await listInputs(services);
    inspector.refreshAutomationMidiProfiles(listed);
    const { inputId = '', inputName = '' } = profile ?? {};
    const device = resolveNativeMidiDeviceByIdOrName(listed, inputId, inputName);
    return device !== undefined && (await learnControl(bridge, device.id, learn, ended));
  };
}
