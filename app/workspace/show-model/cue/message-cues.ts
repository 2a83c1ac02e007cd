import type { DeepReadonly } from '../../../morvane-core/deep-readonly';
import type { NetworkProfile } from '../../../morvane-core/settings/profiles';
import type { Cue } from './cue';
import { readMidiNumbers } from './number-fields';

/** What OSC and MIDI cues send. */

/** Whether an OSC cue can send, in words for the operator. */
export function getOscCueValidation(
  cue: Cue,
  profiles: readonly DeepReadonly<NetworkProfile>[],
): { ok: boolean; message: string } {
  const refused = (message: string) => ({ ok: false, message });
  const profileId = cue.oscProfileId?.trim();
  const address = cue.oscMessage?.trim();
  if (!profileId) return refused('Select Network Profile');
  if (!address) return refused('Enter OSC Message');
  if (!address.startsWith('/')) return refused('OSC Message Must Start With /');
  const profile = profiles.find(({ id }) => id === profileId);
  if (!profile) return refused('Network Profile Not Found');
  if (!profile.enabled) return refused('Network Profile Disabled');
  if (!profile.osc.send) return refused('OSC Send Disabled');
  return { ok: true, message: 'Ready' };
}

/** The message of a MIDI cue, and how the operator reads it. */
export function buildMidiCueMessage(cue: Cue): { bytes: number[]; description: string } {
  const numbers = readMidiNumbers(cue);
  const { midiChannel: channel } = numbers;
  const status = (kind: number) => kind + channel - 1;
  if (cue.midiMessage === 'controlChange') {
    const { midiController: controller, midiValue: value } = numbers;
    return {
      bytes: [status(0xb0), controller, value],
      description: `Control Change · Ch ${channel} · CC ${controller} · Value ${value}`,
    };
  }
  if (cue.midiMessage === 'programChange') {
    const { midiProgram: program } = numbers;
    return {
      bytes: [status(0xc0), program],
      description: `Program Change · Ch ${channel} · Program ${program}`,
    };
  }
  const { midiNote: note, midiVelocity: velocity } = numbers;
  return {
    bytes: [status(0x90), note, velocity],
    description: `Note On · Ch ${channel} · ${midiNoteName(note)} · Velocity ${velocity}`,
  };
}

const NOTES = ['C', 'C#', 'D', 'D#', 'E', 'F', 'F#', 'G', 'G#', 'A', 'A#', 'B'];

/** A note as the operator reads it, like "C4 / 60". */
export function midiNoteName(note: number): string {
  return `${NOTES[note % 12]}${Math.floor(note / 12) - 1} / ${note}`;
}
