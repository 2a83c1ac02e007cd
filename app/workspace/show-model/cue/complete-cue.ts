/*
 * Brings a cue, new or old, into the form that its type needs, in two passes. The first moves its
 * start rules on and reads the fields of its type, also from older names; the second works out
 * defaults and group behaviour from that result. Device references are looked up in the show's
 * profiles, so the outcome depends on them too.
 */
import { migrateAutomationMidiStartRule } from '../../../morvane-core/control/start-rules';
import {
  getTimecodeCueRange,
  normalizeTimecodeFrameRate,
  normalizeTimecodeSource,
} from '../../../morvane-core/control/timecode';
import type { DeepReadonly } from '../../../morvane-core/deep-readonly';
import { currentMidiProfileId } from '../../../morvane-core/settings/midi-profiles';
import type { AudioProfile, MidiProfile } from '../../../morvane-core/settings/profiles';
import { clampCueSourceMixerDb } from '../../../morvane-core/sound/levels';
import { normalizeGroupBehaviorPersistence } from '../groups/group-mode';
import type { Cue, CueFields } from './cue';
import { normalizeCueDefaults, savedAudioOutput, withFields } from './cue-defaults';
import { readMidiNumbers, readNumberField } from './number-fields';

/**
 * The devices of the show that the cues belong to. Older cues name devices in other ways, which are
 * looked up here.
 */
export interface ShowProfiles {
  /**
   * Used for Audio cues; `midi` serves the start rules of any cue, and MIDI and Timecode cues.
   */
  readonly audioOutputs: readonly DeepReadonly<AudioProfile>[];
  readonly midi: readonly DeepReadonly<MidiProfile>[];
}

/** The cue with all that one of its type needs, whether it is new or comes from an older show. */
export function completeCue(cue: Cue, profiles: ShowProfiles): Cue {
  const read = withFields(cue, {
    startRules: cue.startRules && migrateAutomationMidiStartRule(cue.startRules, profiles.midi),
    ...readFieldsOfType(cue, profiles),
  });
  // Both calls get `read`, not `cue`, or they would miss what the first pass has found. Where both
  // give the same field, the group's value wins.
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
  switch (cue.type) {
    case 'Audio': {
      // The routing's device goes first; an empty id there falls back to `audioOutput`.
      const reference = cue.routing?.outputDeviceId || cue.audioOutput;
      return { audioOutput: savedAudioOutput(audioOutputs, reference) };
    }
    case 'Release': {
      // An `actionCueId` of blanks counts as missing, so the older target is taken, with 'None'
      // turned into an empty id.
      const older = cue.devampTarget === 'None' ? '' : cue.devampTarget;
      return { actionCueId: cue.actionCueId?.trim() || older };
    }
    case 'Fade': {
      // Number(null) would be 0, a fade without length, so a missing time is made NaN and gets 3
      // seconds. '2.5' gives 2.5, and -1 gives 0.
      const seconds = Number(cue.fadeGainTime ?? Number.NaN);
      return {
        fadeGainTime: Number.isFinite(seconds) ? Math.max(0, seconds) : 3,
        fadeGainDb: clampCueSourceMixerDb(cue.fadeGainDb, -100),
      };
    }
    case 'OSC':
      return {
        oscProfileId: cue.oscProfileId ?? '',
        oscMessage: cue.oscMessage ?? '',
        duration: '00:00',
      };
    case 'MIDI':
      // A message other than the two named here, or none, becomes 'noteOn'. The duration is set to
      // '00:00' whatever the cue had.
      return {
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
      return {};
  }
}
