import { getDefaultAutomationOscMessage } from '../../../morvane-core/control/start-rules';
import type { DeepReadonly } from '../../../morvane-core/deep-readonly';
import type { SettingsDocument } from '../../../morvane-core/settings/document';
import {
  getDefaultVideoCueRoute,
  normalizeVideoCueRouteValue,
} from '../../../morvane-core/video/video-routes';
import { completeCue } from './complete-cue';
import type { Cue, CueFields } from './cue';
import { DEFAULT_COLOR, savedAudioOutput } from './cue-defaults';

type SettingsOfNewCues = DeepReadonly<
  Pick<SettingsDocument, 'cueDefaults' | 'playback' | 'audio' | 'video'>
>;

export function newCueId(): string {
  return `cue-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 8)}`;
}

/** A cue as it is added: what `given` leaves open comes from its type and the settings. */
export function createCue(
  given: Pick<Cue, 'type' | 'number' | 'name'> & CueFields,
  settings: SettingsOfNewCues,
): Cue {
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
    duration: '00:00',
    autoFollow: false,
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
  return completeCue(cue, { audioOutputs: settings.audio.outputProfiles, midi: [] });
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

/** What a new cue of this type has beyond what every one needs. */
function usualFieldsOfType(type: Cue['type'], settings: SettingsOfNewCues): CueFields {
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
    case 'Hold':
      return { duration: '00:05', autoFollow: true };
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
