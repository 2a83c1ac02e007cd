import type { MidiPort } from '../../../bridge/requests/midi';
import { getMidiReadiness } from '../../../morvane-core/control/midi-readiness';
import { midiControlText } from '../../../morvane-core/control/shortcuts';
import { findMidiTrigger } from '../../../morvane-core/control/start-rules';
import { getTimecodeCueValidation } from '../../../morvane-core/control/timecode';
import type { DeepReadonly } from '../../../morvane-core/deep-readonly';
import type { MidiProfile, NetworkProfile } from '../../../morvane-core/settings/profiles';
import { isStillPicture, NO_STILL_PICTURES } from '../../../morvane-core/shows/media-files';
import {
  CUE_TYPES,
  type Cue,
  forCueType,
  getOscCueValidation,
  getTargetNumber,
  isControlCue,
  isGroupCue,
} from '../../show-model';

/** Something that keeps a cue from playing as it is set up. */
export interface CueWarning {
  code:
    | 'missing_audio_source'
    | 'audio_routing'
    | 'missing_video_source'
    | 'missing_output'
    | 'missing_display'
    | 'missing_zone'
    | 'osc_action'
    | 'midi_action'
    | 'timecode_action'
    | 'unknown_type'
    | 'missing_action_target'
    | 'empty_group'
    | 'hot_key'
    | 'midi_trigger';
  title: string;
  message: string;
}

/** Devices and settings on which it depends whether cues can play. */
export interface Surroundings {
  readonly networkProfiles: readonly DeepReadonly<NetworkProfile>[];
  readonly midiProfiles: readonly DeepReadonly<MidiProfile>[];
  /** The MIDI outputs of this computer; undefined until they are known. */
  readonly midiOutputs: readonly MidiPort[] | undefined;
  /** The cue's file was chosen, but isn't there: it may lie on a stick, or on another computer. */
  isFileMissing(cue: Cue): boolean;
  /** The cue's file is there and holds no sound or film: it may have been copied by half. */
  isUnreadable(cue: Cue): boolean;
  /** The cue's file is there and holds no sound that can be heard. */
  isMute(cue: Cue): boolean;
  /** Why no output can show the cue's film as it is; else empty. */
  getFilmFault(cue: Cue): string;
  /** What is wrong with the devices on which the cue is to be heard; empty when nothing is. */
  getCueAudioRoutingHealth(cue: Cue): string;
  /** The cue is a group that plays nothing, since nothing in it is switched on. */
  isEmptyGroup(cue: Cue): boolean;
  /** What the cue's key does in place of starting it; else empty. */
  getHotKeyFault(cue: Cue): string;
  /** Why a control cue does nothing, such as "Action: 12 (Not Found)"; empty when it can act. */
  getTargetFault(cue: Cue): string;
  /** The output that the film goes to, since the show doesn't have the cue's own; else empty. */
  getStandInOutput(cue: Cue): string;
  /** The cue's output when no zone of it shows the film; else empty. */
  getOutputWithoutZone(cue: Cue): string;
  /** The display of the cue's output while it isn't connected; else empty. */
  getMissingDisplay(cue: Cue): string;
}

/** Whether edits of other cues can change the warnings of this one. */
export function dependsOnOthers(cue: Cue): boolean {
  return isControlCue(cue) || isGroupCue(cue) || Boolean(cue.startRules?.hotCueEnabled);
}

export function findCueWarnings(cue: Cue, around: Surroundings): readonly CueWarning[] {
  return [
    ...findFaultsOfType(cue, around),
    ...warn(around.getHotKeyFault(cue), 'hot_key', 'Hot Key'),
    ...warn(getPadFault(cue, around), 'midi_trigger', 'MIDI Trigger'),
  ];
}

function getPadFault({ startRules = {} }: Cue, { midiProfiles }: Surroundings): string {
  const trigger = findMidiTrigger(startRules, midiProfiles);
  if (!trigger?.fault) return '';
  const { control, fault } = trigger;
  return `${midiControlText(control)} doesn’t start the cue: ${fault}. See its tab “Automation”.`;
}

/** A warning with this message; none for an empty one. */
function warn(message: string, code: CueWarning['code'], title: string): CueWarning[] {
  return message === '' ? [] : [{ code, title, message }];
}

function findFaultsOfType(cue: Cue, around: Surroundings): readonly CueWarning[] {
  const unless = (
    { ok, message }: { ok: boolean; message: string },
    code: CueWarning['code'],
    title: string,
  ) => warn(ok ? '' : message, code, title);

  const routing = () =>
    warn(around.getCueAudioRoutingHealth(cue), 'audio_routing', 'Audio Routing');

  if (isControlCue(cue)) {
    const isAssigned = getTargetNumber(cue) !== '';
    const message = isAssigned ? around.getTargetFault(cue) : 'No Action target assigned';
    return warn(message, 'missing_action_target', 'Missing Action');
  }
  switch (cue.type) {
    case 'Group': {
      const empty = around.isEmptyGroup(cue) ? 'No enabled cue in this group' : '';
      return warn(empty, 'empty_group', 'Empty Group');
    }
    case 'Audio': {
      const mute = around.isMute(cue) ? `No sound can be read from this file: ${cue.file}` : '';
      const fault = getSourceFault(cue, hasSound(cue), around) || mute;
      return [...warn(fault, 'missing_audio_source', 'Missing Audio Source'), ...routing()];
    }
    case 'Video': {
      // A video output can't reach a file that only this page holds.
      const ok = Boolean(cue.file) && !/^blob:/i.test(cue.file ?? '');
      const fault = getSourceFault(cue, ok, around) || around.getFilmFault(cue);
      const standIn = around.getStandInOutput(cue);
      const elsewhere = `The film’s output isn’t in the show, so it goes to ${standIn}. Choose one on the tab “Routing”.`;
      const display = around.getMissingDisplay(cue);
      const away = `${display} is not connected. The film is seen once it is back.`;
      const output = around.getOutputWithoutZone(cue);
      const unseen = `No zone of ${output} shows the film. Choose its zones on the tab “Routing”.`;
      return [
        ...warn(fault, 'missing_video_source', 'Missing Video Source'),
        ...warn(standIn && elsewhere, 'missing_output', 'Missing Output'),
        ...warn(display && away, 'missing_display', 'Missing Display'),
        ...warn(output && unseen, 'missing_zone', 'Missing Zone'),
        ...routing(),
      ];
    }
    case 'OSC':
      return unless(getOscCueValidation(cue, around.networkProfiles), 'osc_action', 'OSC Cue');
    case 'MIDI':
      return unless(
        getMidiReadiness(cue.midiProfileId, around.midiProfiles, around.midiOutputs),
        'midi_action',
        'MIDI Cue',
      );
    case 'Timecode':
      return [
        ...unless(
          getTimecodeCueValidation(cue, around.midiProfiles, around.midiOutputs),
          'timecode_action',
          'Timecode Cue',
        ),
        ...routing(),
      ];
    default: {
      const isKnown = forCueType(CUE_TYPES, cue) !== undefined;
      const message = `This version does nothing for cues of the type “${cue.type}”`;
      return warn(isKnown ? '' : message, 'unknown_type', 'Unknown Type');
    }
  }
}

/** What is wrong with any cue's file; empty when nothing is. */
function getSourceFault(cue: Cue, isAssigned: boolean, around: Surroundings): string {
  if (isStillPicture(cue.file ?? '')) return NO_STILL_PICTURES;
  if (!isAssigned) return `No ${cue.type.toLowerCase()} source assigned`;
  if (around.isFileMissing(cue)) return `Missing file: ${cue.file}`;
  return around.isUnreadable(cue) ? `File can’t be read: ${cue.file}` : '';
}

function hasSound({ file, fileBlob, fileObjectUrl }: Cue): boolean {
  return Boolean(file?.trim() || fileBlob || fileObjectUrl);
}
