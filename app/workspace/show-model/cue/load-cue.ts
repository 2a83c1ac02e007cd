import { isRecord } from '../../../morvane-core/settings/stored-values';
import { linkLoadedRows } from '../groups/group-order';
import { completeCue, type ShowProfiles } from './complete-cue';
import type { Cue } from './cue';
import { withFields } from './cue-defaults';
import { normalizeCueType } from './cue-types';
import { newCueId } from './new-cue';
import { readStoredFields, type StoredRecord } from './stored-fields';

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

/** A cue as it was stored by any version, brought into today's form. */
function normalizeCueDefaultsForLoad(stored: StoredRecord, profiles: ShowProfiles): Cue {
  const fields = readStoredFields(stored);
  const type = normalizeCueType(String(fields.type ?? ''));
  const routing = isRecord(fields.routing) ? fields.routing : {};
  // The fields that every cue has are set here, and the others were read by their kind.
  const cue = {
    ...fields,
    id: fields.id || newCueId(),
    number: fields.number ?? '',
    name: fields.name ?? '',
    notes: fields.notes ?? '',
    type,
    audioOutput: fields.audioOutput || routing.outputDeviceId,
    videoOutput: fields.videoOutput || fields.routingOutput || routing.videoOutput,
    routingInputDeviceId: fields.routingInputDeviceId || routing.inputDeviceId,
    routingInputChannels: fields.routingInputChannels || routing.inputChannels,
  } as Cue;
  return completeCue(cue, profiles);
}
