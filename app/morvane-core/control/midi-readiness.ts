import type { DeepReadonly } from '../deep-readonly';
import type { MidiProfile } from '../settings/profiles';
import { resolveNativeMidiDeviceByIdOrName } from './midi-device';

interface MidiOutput {
  readonly id: string;
  readonly name: string;
}

/** Whether a cue can send through its profile, in words for the operator. */
export type MidiReadiness<Output extends MidiOutput = MidiOutput> =
  | { ok: false; message: string }
  | { ok: true; message: 'Ready'; profile?: DeepReadonly<MidiProfile>; output?: Output };

/** Without a list of outputs, the device itself isn't looked for. */
export function getMidiReadiness<Output extends MidiOutput>(
  profileId: string | undefined,
  profiles: readonly DeepReadonly<MidiProfile>[],
  outputs?: readonly Output[],
): MidiReadiness<Output> {
  const refused = (message: string) => ({ ok: false as const, message });
  const id = String(profileId ?? '').trim();
  if (!id) return refused('Select MIDI Profile');
  const profile = profiles.find((one) => one.id === id);
  if (!profile) return refused('MIDI Profile Not Found');
  if (!profile.enabled) return refused('MIDI Profile Disabled');
  if (!profile.send) return refused('MIDI Send Disabled');
  const hasName = profile.outputName !== '' && profile.outputName !== 'None';
  if (!profile.outputId && !hasName) return refused('Select MIDI Output');
  if (!outputs) return { ok: true, message: 'Ready' };

  const { outputId, outputName } = profile;
  const output = resolveNativeMidiDeviceByIdOrName(outputs, outputId, hasName ? outputName : '');
  return output
    ? { ok: true, message: 'Ready', profile, output }
    : refused('MIDI Output Not Found');
}
