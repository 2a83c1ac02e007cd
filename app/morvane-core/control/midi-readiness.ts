import type { DeepReadonly } from '../deep-readonly';
import { midiDeviceNameOf } from '../settings/midi-profiles';
import type { MidiProfile } from '../settings/profiles';
import { resolveNativeMidiDeviceByIdOrName } from './midi-device';

interface MidiOutput {
  readonly id: string;
  readonly name: string;
}

type Profile = DeepReadonly<MidiProfile>;
type Profiles = readonly Profile[];

/** A profile that can be used, or why it can't, in words for the operator. */
export type FoundProfile = { profile: Profile; fault?: never } | { profile?: never; fault: string };

/** Whether a cue can send through its profile, in words for the operator. */
export type MidiReadiness<Output extends MidiOutput = MidiOutput> =
  | { ok: false; message: string }
  | { ok: true; message: 'Ready'; profile?: Profile; output?: Output };

/** Without a list of outputs, the device itself isn't looked for. */
export function getMidiReadiness<Output extends MidiOutput>(
  profileId: string | undefined,
  profiles: Profiles,
  outputs?: readonly Output[],
): MidiReadiness<Output> {
  const refused = (message: string) => ({ ok: false as const, message });
  const { profile, fault } = findProfileInUse(profileId, profiles);
  if (!profile) return refused(fault);
  if (!profile.send) return refused('MIDI Send Disabled');
  const { outputId } = profile;
  const outputName = midiDeviceNameOf(profile.outputName);
  if (!outputId && !outputName) return refused('Select MIDI Output');
  if (!outputs) return { ok: true, message: 'Ready' };

  const output = resolveNativeMidiDeviceByIdOrName(outputs, outputId, outputName);
  return output
    ? { ok: true, message: 'Ready', profile, output }
    : refused('MIDI Output Not Found');
}

/** The profile by which a cue can listen. Its device itself isn't looked for. */
export function findListeningProfile(
  profileId: string | undefined,
  profiles: Profiles,
): FoundProfile {
  const found = findProfileInUse(profileId, profiles);
  if (!found.profile) return found;
  const { receive, inputId, inputName } = found.profile;
  if (!receive) return { fault: 'MIDI Receive Disabled' };
  return midiDeviceNameOf(inputId || inputName) ? found : { fault: 'Select MIDI Input' };
}

function findProfileInUse(profileId: string | undefined, profiles: Profiles): FoundProfile {
  const id = String(profileId ?? '').trim();
  if (!id) return { fault: 'Select MIDI Profile' };
  const profile = profiles.find((one) => one.id === id);
  if (!profile) return { fault: 'MIDI Profile Not Found' };
  return profile.enabled ? { profile } : { fault: 'MIDI Profile Disabled' };
}
