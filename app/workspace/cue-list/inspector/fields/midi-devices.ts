import { resolveNativeMidiDeviceByIdOrName } from '../../../../morvane-core/control/midi-device';
import type { MidiDevice } from '../../../../morvane-core/control/shortcuts';
import type { DeepReadonly } from '../../../../morvane-core/deep-readonly';
import type { MidiProfile } from '../../../../morvane-core/settings/profiles';
import type { Choice } from '../field';

/**
 * The profiles through which a MIDI trigger can listen, those without their device marked. Without
 * a list of inputs, none is.
 */
export function getMidiDeviceChoices(
  profiles: readonly DeepReadonly<MidiProfile>[],
  selected: string,
  inputs: readonly MidiDevice[] | null,
): Choice[] {
  const isOffline = ({ inputId, inputName }: DeepReadonly<MidiProfile>) =>
    inputs !== null &&
    (inputName === 'None' || !resolveNativeMidiDeviceByIdOrName(inputs, inputId, inputName));
  const choices = profiles.map((profile, at) => {
    const name = profile.name || `MIDI Profile ${at + 1}`;
    return {
      value: profile.id,
      text: isOffline(profile) ? `${name} (Offline)` : name,
    };
  });
  const isMissing = selected !== '' && !choices.some(({ value }) => value === selected);
  return [
    { value: '', text: 'Select MIDI Profile' },
    ...choices,
    ...(isMissing ? [{ value: selected, text: 'Saved MIDI Profile (Offline)' }] : []),
  ];
}
