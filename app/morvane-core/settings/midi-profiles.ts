import type { DeepReadonly } from '../deep-readonly';
import { defaultMidiProfile } from './defaults';
import type { MidiControl } from './document';
import { MOST_PROFILES, takeId } from './profile-list';
import type { MidiProfile } from './profiles';
import { listOf, recordOf, textOf } from './stored-values';

/** The MIDI profiles of a stored list; none where older settings name a single device instead. */
export function sanitizeMidiProfiles(list: unknown): MidiProfile[] {
  const taken = new Set<string>();
  return listOf(list, MOST_PROFILES).map((value, at) => {
    const profile = recordOf(value);
    return {
      id: takeId(textOf(profile.id, `midi-${at + 1}`), at + 1, taken),
      name: textOf(profile.name, at === 0 ? 'Default' : `MIDI ${at + 1}`),
      enabled: profile.enabled !== false,
      isDefault: at === 0 || Boolean(profile.isDefault),
      inputId: textOf(profile.inputId),
      inputName: textOf(profile.inputName, 'None'),
      outputId: textOf(profile.outputId),
      outputName: textOf(profile.outputName, 'None'),
      receive: profile.receive !== false,
      send: profile.send === true,
    };
  });
}

/** The profile's id now. Older shows count profiles that had none, as the single device. */
export function currentMidiProfileId(
  saved: string | undefined,
  profiles: readonly DeepReadonly<MidiProfile>[],
): string {
  const counted = /^midi-profile-(\d+)$/.exec(saved ?? '')?.[1];
  if (!saved || !counted || profiles.some(({ id }) => id === saved)) return saved ?? '';
  return profiles[Number(counted) - 1]?.id ?? saved;
}

/** The name of a device that settings and shows store; '' where they name none. */
export const midiDeviceNameOf = (stored: string) => (stored === 'None' ? '' : stored);

/** The MIDI devices in use, never none. */
export function midiProfiles(midi: DeepReadonly<MidiControl>): readonly Readonly<MidiProfile>[] {
  return midi.profiles?.length ? midi.profiles : [singleMidiDevice(midi)];
}

/** The one profile of older settings and shows, which name an input and an output in its place. */
export function singleMidiDevice(
  midi: DeepReadonly<{ enabled?: unknown; input?: unknown; output?: unknown }>,
): MidiProfile {
  const [input, output] = [textOf(midi.input, 'None'), textOf(midi.output, 'None')];
  return {
    ...defaultMidiProfile(),
    enabled: midi.enabled !== false,
    inputId: midiDeviceNameOf(input),
    inputName: input,
    outputId: midiDeviceNameOf(output),
    outputName: output,
  };
}
