import { getMidiReadiness } from '../../../morvane-core/control/midi-readiness';
import { midiProfiles } from '../../../morvane-core/settings/midi-profiles';
import type { Needs } from '../../services';
import { type Cue, midiNoteName, type NumberField, readNumberField } from '../../show-model';
import { type Field, textField } from '../editing/field';
import { getSendingProfileChoices } from '../fields/midi-profile-choices';
import type { Readout } from '../readout';

const MIDI = ['MIDI'] as const;

const messageOf = ({ midiMessage = 'noteOn' }: Cue) => midiMessage;

/** A whole number of a cue; only one kind of MIDI message has a use for it. */
function numberField(id: IdInHtml, name: NumberField, message?: Cue['midiMessage']): Field {
  return textField({
    id,
    types: MIDI,
    stored: 'typing',
    isUsed: (cue) => !message || messageOf(cue) === message,
    show: (cue) => String(readNumberField(name, cue[name])),
    enter: (_cue, text) => (text === '' ? undefined : { [name]: readNumberField(name, text) }),
  });
}

export function createMidiFields(services: Needs<'settings'>): readonly Field[] {
  return [
    textField({
      id: 'propMidiActionProfile',
      types: MIDI,
      stored: 'leaving',
      show: ({ midiProfileId }) => midiProfileId ?? '',
      enter: (_cue, midiProfileId) => ({ midiProfileId }),
      choices: (cue) => getSendingProfileChoices(services, cue?.midiProfileId),
    }),
    textField({
      id: 'propMidiActionMessage',
      types: MIDI,
      stored: 'leaving',
      show: messageOf,
      enter: (_cue, text) => ({ midiMessage: text as Cue['midiMessage'] }),
    }),
    {
      ...numberField('propMidiActionChannel', 'midiChannel'),
      choices: () =>
        Array.from({ length: 16 }, (_, at) => ({ value: `${at + 1}`, text: `${at + 1}` })),
    },
    {
      ...numberField('propMidiActionNote', 'midiNote', 'noteOn'),
      choices: () =>
        Array.from({ length: 128 }, (_, note) => ({ value: `${note}`, text: midiNoteName(note) })),
    },
    numberField('propMidiActionVelocity', 'midiVelocity', 'noteOn'),
    numberField('propMidiActionController', 'midiController', 'controlChange'),
    numberField('propMidiActionValue', 'midiValue', 'controlChange'),
    numberField('propMidiActionProgram', 'midiProgram', 'programChange'),
  ];
}

export function createMidiStatus(
  { settings }: Needs<'settings'>,
  getOutputs: () => readonly { id: string; name: string }[],
): Readout {
  return {
    id: 'propMidiActionStatus',
    read({ midiProfileId }) {
      const { ok, message } = getMidiReadiness(
        midiProfileId,
        midiProfiles(settings.document.control.midi),
        getOutputs(),
      );
      return { text: message, isGood: ok };
    },
  };
}
