import { getDefaultAutomationOscMessage } from '../../../morvane-core/control/start-rules';
import type { DeepReadonly } from '../../../morvane-core/deep-readonly';
import type { SettingsDocument } from '../../../morvane-core/settings/document';
import {
  getDefaultVideoCueRoute,
  normalizeVideoCueRouteValue,
} from '../../../morvane-core/video/video-routes';
import { normalizeGroupBehaviorPersistence } from '../groups/group-mode';
import type { Cue, CueFields } from './cue';
import { DEFAULT_COLOR, normalizeCueDefaults, savedAudioOutput, withFields } from './cue-defaults';
import { readMidiNumbers } from './number-fields';

type SettingsOfNewCues = DeepReadonly<
  Pick<SettingsDocument, 'cueDefaults' | 'playback' | 'audio' | 'video'>
>;

/** An id that no other cue has. */
export function newCueId(): string {
  return `cue-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 8)}`;
}

/** A cue as it is added: what `given` leaves open comes from its type and the settings. */
export function createCue(
  given: Pick<Cue, 'type' | 'number' | 'name'> & CueFields,
  settings: SettingsOfNewCues,
): Cue {
  const isHold = given.type === 'Hold';
  const startRules = {
    ...fades(settings),
    oscTriggerEnabled: false,
    oscAddress: getDefaultAutomationOscMessage(given.number),
    oscAddressAuto: true,
  };
  const cue: Cue = {
    id: newCueId(),
    notes: '',
    armed: true,
    color: DEFAULT_COLOR,
    duration: isHold ? '00:05' : '00:00',
    autoFollow: isHold,
    preWait: '00:00',
    postWait: '00:00',
    loopMode: 'Off',
    loopCount: 1,
    loopEnabled: false,
    loop: false,
    loopIn: '00:00.000',
    loopOut: '00:00.000',
    startTime: '00:00.000',
    endTime: '00:00.000',
    releaseMode: 'Release after cycle',
    devampTarget: 'None',
    actionCueId: '',
    file: '',
    ...fades(settings),
    startRules,
    ...usualFieldsOfType(given.type, settings),
    ...given,
  };
  return withFields(cue, {
    ...normalizeCueDefaults(cue),
    ...normalizeGroupBehaviorPersistence(cue),
  });
}

function fades({ cueDefaults }: SettingsOfNewCues) {
  const { fadeIn, fadeOut, stopFade } = cueDefaults.fade;
  return {
    fadeInEnabled: fadeIn > 0,
    fadeInTime: String(fadeIn),
    fadeOutEnabled: fadeOut > 0,
    fadeOutTime: String(fadeOut),
    stopFadeEnabled: stopFade > 0,
    stopFadeTime: String(stopFade),
  };
}

function usualFieldsOfType(type: string, settings: SettingsOfNewCues): CueFields {
  const { videoOutput } = settings.cueDefaults.routing;
  const videoOutputs = settings.video.outputProfiles;
  switch (type) {
    case 'Audio':
      return { audioOutput: usualAudioOutput(settings) };
    case 'Video':
      return {
        videoOutput:
          normalizeVideoCueRouteValue(videoOutputs, videoOutput) ||
          getDefaultVideoCueRoute(videoOutputs) ||
          'auto',
      };
    case 'Group':
      return { groupPlaybackMode: GROUP_MODES[settings.playback.defaultGroupMode] };
    case 'OSC':
      return { oscProfileId: '', oscMessage: '' };
    case 'MIDI':
      return { midiProfileId: '', midiMessage: 'noteOn', ...readMidiNumbers({}) };
    case 'Timecode':
      return {
        timecodeSource: 'internal',
        timecodeRangeFrom: '01:00:00:00',
        timecodeRangeTo: '02:00:00:00',
        timecodeFrameRate: '29.97ndf',
        timecodeMidiProfileId: '',
        timecodeMixerOutput: 0,
      };
    case 'Fade':
      return { fadeGainTime: 3, fadeGainDb: -100 };
    default:
      return {};
  }
}

/**
 * The usual output of new cues, where the open show has it. It may have been chosen for another show
 * or was deleted since, and a cue that names an output that isn't there can't play.
 */
function usualAudioOutput({ cueDefaults, audio }: SettingsOfNewCues): string {
  const output = savedAudioOutput(audio.outputProfiles, cueDefaults.routing.audioOutput);
  return audio.outputProfiles.some(({ id }) => id === output) ? output : 'default';
}

const GROUP_MODES = { all: 'All', playlist: 'Playlist', random: 'Random' } as const;
