import { migrateAutomationMidiStartRule } from '../../../morvane-core/control/start-rules';
import {
  getTimecodeCueRange,
  normalizeTimecodeFrameRate,
  normalizeTimecodeSource,
} from '../../../morvane-core/control/timecode';
import type { DeepReadonly } from '../../../morvane-core/deep-readonly';
import { currentMidiProfileId } from '../../../morvane-core/settings/midi-profiles';
import type { AudioProfile, MidiProfile } from '../../../morvane-core/settings/profiles';
import { isRecord } from '../../../morvane-core/settings/stored-values';
import { clampCueSourceMixerDb } from '../../../morvane-core/sound/levels';
import { normalizeGroupBehaviorPersistence } from '../groups/group-mode';
import { linkLoadedRows } from '../groups/group-order';
import type { Cue, CueFields } from './cue';
import { normalizeCueDefaults, savedAudioOutput, withFields } from './cue-defaults';
import { normalizeCueType } from './cue-types';
import { newCueId } from './new-cue';
import { readMidiNumbers, readNumberField } from './number-fields';
import { readStoredFields, type StoredRecord } from './stored-fields';

/**
 * The devices of the show that the cues belong to. Older cues name devices in other ways, which are
 * looked up here.
 */
export interface ShowProfiles {
  readonly audioOutputs: readonly DeepReadonly<AudioProfile>[];
  readonly midi: readonly DeepReadonly<MidiProfile>[];
}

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
  const read = withFields(cue, readFieldsOfType(cue, profiles));
  return withFields(read, {
    ...normalizeCueDefaults(read),
    ...normalizeGroupBehaviorPersistence(read),
  });
}

/** The fields that only cues of this type have, also under the names that older shows gave them. */
function readFieldsOfType(
  cue: Cue,
  { audioOutputs, midi }: ShowProfiles,
): CueFields & { timecodeTime?: undefined } {
  const startRules = cue.startRules && migrateAutomationMidiStartRule(cue.startRules, midi);
  switch (cue.type) {
    case 'Audio': {
      const reference = cue.routing?.outputDeviceId || cue.audioOutput;
      return { startRules, audioOutput: savedAudioOutput(audioOutputs, reference) };
    }
    case 'Release': {
      const older = cue.devampTarget === 'None' ? '' : cue.devampTarget;
      return { startRules, actionCueId: cue.actionCueId?.trim() || older };
    }
    case 'Fade': {
      const seconds = Number(cue.fadeGainTime ?? Number.NaN);
      return {
        startRules,
        fadeGainTime: Number.isFinite(seconds) ? Math.max(0, seconds) : 3,
        fadeGainDb: clampCueSourceMixerDb(cue.fadeGainDb, -100),
      };
    }
    case 'OSC':
      return {
        startRules,
        oscProfileId: cue.oscProfileId ?? '',
        oscMessage: cue.oscMessage ?? '',
        duration: '00:00',
      };
    case 'MIDI':
      return {
        startRules,
        midiProfileId: currentMidiProfileId(cue.midiProfileId, midi),
        midiMessage:
          cue.midiMessage === 'controlChange' || cue.midiMessage === 'programChange'
            ? cue.midiMessage
            : 'noteOn',
        ...readMidiNumbers(cue),
        duration: '00:00',
      };
    case 'Timecode': {
      const { from, to } = getTimecodeCueRange(cue);
      return {
        startRules,
        timecodeSource: normalizeTimecodeSource(cue.timecodeSource),
        timecodeFrameRate: normalizeTimecodeFrameRate(cue.timecodeFrameRate),
        timecodeRangeFrom: from,
        timecodeRangeTo: to,
        timecodeTime: undefined,
        timecodeMidiProfileId: currentMidiProfileId(cue.timecodeMidiProfileId, midi),
        timecodeMixerOutput: readNumberField('timecodeMixerOutput', cue.timecodeMixerOutput),
        duration: '00:00',
      };
    }
    default:
      return { startRules };
  }
}
