import { resolveNativeMidiDeviceByIdOrName } from '../../../morvane-core/control/midi-device';
import type { MidiDevice } from '../../../morvane-core/control/shortcuts';
import type { DeepReadonly } from '../../../morvane-core/deep-readonly';
import { midiProfiles } from '../../../morvane-core/settings/midi-profiles';
import type { MidiProfile } from '../../../morvane-core/settings/profiles';
import type { Needs } from '../../services';
import type { Choice } from '../editing/field';

/**
 * The MIDI profiles that lists of the inspector offer. A profile that the cue names and the
 * settings lack stays on offer.
 */

type Profile = DeepReadonly<MidiProfile>;

const NONE: Choice = { value: '', text: 'Select MIDI Profile' };

/** The profiles through which a cue can send. */
export function getSendingProfileChoices(
  { settings }: Needs<'settings'>,
  selected = '',
): readonly Choice[] {
  const profiles = midiProfiles(settings.document.control.midi);
  return [
    NONE,
    ...profiles.map(({ id, name }) => ({ value: id, text: name || 'MIDI Profile' })),
    ...missing(profiles, selected, 'Missing MIDI Profile'),
  ];
}

/**
 * The profiles through which a MIDI trigger can listen, those without their device marked. Without
 * a list of inputs, none is.
 */
export function getListeningProfileChoices(
  profiles: readonly Profile[],
  selected: string,
  inputs: readonly MidiDevice[] | null,
): readonly Choice[] {
  const isOffline = ({ inputId, inputName }: Profile) =>
    inputs !== null &&
    (inputName === 'None' || !resolveNativeMidiDeviceByIdOrName(inputs, inputId, inputName));
  return [
    NONE,
    ...profiles.map((profile, at) => {
      const name = profile.name || `MIDI Profile ${at + 1}`;
      return { value: profile.id, text: isOffline(profile) ? `${name} (Offline)` : name };
    }),
    ...missing(profiles, selected, 'Saved MIDI Profile (Offline)'),
  ];
}

function missing(profiles: readonly Profile[], selected: string, text: string): Choice[] {
  const isMissing = selected !== '' && !profiles.some(({ id }) => id === selected);
  return isMissing ? [{ value: selected, text }] : [];
}
