import type { Needs } from '../../services';
import { getOscCueValidation } from '../../show-model';
import { type Field, textField } from '../editing/field';
import type { Readout } from '../readout';

const OSC = ['OSC'] as const;

/** `nameOf` is how the running network calls a profile. */
export function createOscFields(
  { settings }: Needs<'settings'>,
  nameOf: (profileId: string) => string | undefined,
): readonly Field[] {
  return [
    textField({
      id: 'propOscActionProfile',
      types: OSC,
      stored: 'leaving',
      show: ({ oscProfileId }) => oscProfileId ?? '',
      enter: (_cue, oscProfileId) => ({ oscProfileId }),
      choices(cue) {
        const { profiles } = settings.document.network;
        const selected = cue?.oscProfileId ?? '';
        const isMissing = selected !== '' && !profiles.some(({ id }) => id === selected);
        return [
          { value: '', text: 'Select Network Profile' },
          ...profiles.map(({ id, name }) => ({ value: id, text: nameOf(id) || name || id })),
          ...(isMissing ? [{ value: selected, text: `Missing Profile (${selected})` }] : []),
        ];
      },
    }),
    textField({
      id: 'propOscActionMessage',
      types: OSC,
      stored: 'typing',
      show: ({ oscMessage }) => oscMessage ?? '',
      enter: (_cue, oscMessage) => ({ oscMessage }),
    }),
  ];
}

export function createOscStatus({ settings }: Needs<'settings'>): Readout {
  return {
    id: 'propOscActionStatus',
    read(cue) {
      const { ok, message } = getOscCueValidation(cue, settings.document.network.profiles);
      return { text: message, isGood: ok };
    },
  };
}
