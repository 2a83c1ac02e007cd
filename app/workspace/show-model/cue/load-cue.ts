import type { AnyRecord } from '../../../bridge/request';
import {
  neverStored,
  readerOfFields,
  readText,
} from '../../../morvane-core/settings/field-readers';
import { isRecord } from '../../../morvane-core/settings/stored-values';
import { linkLoadedRows } from '../groups/group-order';
import { completeCue, type ShowProfiles } from './complete-cue';
import { CUE_FIELDS, type Cue } from './cue';
import { withFields } from './cue-defaults';
import { normalizeCueType } from './cue-types';
import { newCueId } from './new-cue';

/** The rows of a stored list, with all that this version needs; what is no record is left out. */
export function loadCues(
  stored: unknown,
  profiles: ShowProfiles,
): { cues: Cue[]; leftOut: number } {
  const entries = Array.isArray(stored) ? stored : [];
  const ids = new Set<string>();
  const cues = entries.filter(isRecord).map((entry) => {
    let cue = normalizeCueDefaultsForLoad(entry, profiles);
    while (ids.has(cue.id)) cue = { ...cue, id: newCueId() };
    ids.add(cue.id);
    return cue;
  });
  const links = linkLoadedRows(cues);
  return {
    cues: cues.map((cue) => withFields(cue, links.get(cue) ?? {})),
    leftOut: entries.length - cues.length,
  };
}

const readCue = readerOfFields({
  ...CUE_FIELDS,
  // What older versions also stored of a running cue.
  _transportFadeGain: neverStored,
  _duckAudioGain: neverStored,
  _gainEnvelopeRuntimeGain: neverStored,
  _activeSourceGainFadeActiveId: neverStored,
  nativeAudioPreparationState: neverStored,
  nativeAudioPreparationError: neverStored,
  nativeAudioPreparationHandle: neverStored,
});

/** A cue as it was stored by any version, brought into today's form. */
function normalizeCueDefaultsForLoad(stored: Readonly<AnyRecord>, profiles: ShowProfiles): Cue {
  const fields = { ...readCue(stored) };
  const { routing } = fields;
  const cue: Omit<Cue, 'armed' | 'color'> = {
    ...fields,
    id: fields.id || newCueId(),
    number: fields.number ?? '',
    name: fields.name ?? '',
    notes: fields.notes ?? '',
    type: normalizeCueType(fields.type ?? ''),
    audioOutput: fields.audioOutput || routing?.outputDeviceId,
    videoOutput: fields.videoOutput || readText(stored.routingOutput) || routing?.videoOutput,
    routingInputDeviceId: fields.routingInputDeviceId || routing?.inputDeviceId,
    routingInputChannels: fields.routingInputChannels || routing?.inputChannels,
  };
  // `armed` and `color` are completed with the rest.
  return completeCue(cue as Cue, profiles);
}
