/*
 * Turns a cue's routing into short texts for the inspector, with a mark for good or bad where
 * there is one. Each readout pairs the id of an element with a function from one cue to a status,
 * so that several selected cues can be compared. The profiles come from the settings, while the
 * mixer and the video service tell whether a device is there now.
 */
import type { DeepReadonly } from '../../../morvane-core/deep-readonly';
import type { AudioProfile } from '../../../morvane-core/settings/profiles';
import {
  getAudioProfileByValue,
  resolveSavedAudioProfileReference,
} from '../../../morvane-core/sound/audio-profiles';
import { getVideoProfileForRoute } from '../../../morvane-core/video/video-routes';
import type { Needs } from '../../services';
import { getCueAudioInputValue, getCueAudioOutputValue } from '../../show-model';
import type { Readout, Status } from '../readout';

/** Whether a cue's devices are there, and what they run at. */
export function createRoutingReadouts({
  settings,
  mixer,
  video,
}: Needs<'settings' | 'mixer' | 'video'>): readonly Readout[] {
  // Looked up at each reading, so that a reading after a change of the settings shows the new
  // profiles.
  const audio = () => settings.document.audio;

  // Unless the reference resolves to a profile, the mixer is asked with an empty id. Its answer
  // must be one of the keys of OUTPUT_STATUS.
  function readOutput(reference: string): Status {
    const saved = resolveSavedAudioProfileReference(audio().outputProfiles, reference);
    const id = saved.state === 'resolved' ? saved.profile.id : '';
    return OUTPUT_STATUS[mixer.getOutputAvailability(id)];
  }

  function readInput(value: string): Status {
    const profile = getAudioProfileByValue(audio().inputProfiles, 'input', value);
    // What the mixer says now goes before what the profile has stored. The default input is exempt
    // from this question.
    if (value !== 'default' && !mixer.isInputAvailable(value)) {
      return { text: 'Input device unavailable', isGood: false };
    }
    // The flag counts where no status is stored, and then only an explicit false: an input without
    // a profile reads as 'Ready', and so as 'Connected'.
    const isMissing = profile?.deviceAvailable === false;
    const status = profile?.status || (isMissing ? 'Unavailable' : 'Ready');
    const isGood = ['Ready', 'Connected'].includes(status);
    return { text: isGood ? 'Connected' : status, isGood };
  }

  return [
    {
      id: 'propRoutingResolution',
      read(cue) {
        if (cue.type !== 'Video') return { text: 'N/A' };
        const { outputProfiles } = settings.document.video;
        const output = getVideoProfileForRoute(outputProfiles, cue.videoOutput);
        return { text: output?.resolution || 'Auto' };
      },
    },
    {
      id: 'propVideoStatus',
      read(cue) {
        if (cue.type !== 'Video') return { text: 'N/A' };
        const { outputProfiles } = settings.document.video;
        const output = getVideoProfileForRoute(outputProfiles, cue.videoOutput);
        // Without a profile for the route there is no display to ask about, so this comes first.
        if (!output) return OUTPUT_STATUS['not-configured'];
        return OUTPUT_STATUS[video.getMissingDisplay(cue) ? 'offline' : 'online'];
      },
    },
    {
      id: 'propAudioSampleRate',
      read(cue) {
        const reference = getCueAudioOutputValue(cue);
        const profile = getAudioProfileByValue(audio().outputProfiles, 'output', reference);
        return { text: getAudioProfileSampleRateText(profile) };
      },
    },
    { id: 'propRoutingOutputStatus', read: (cue) => readOutput(getCueAudioOutputValue(cue)) },
    { id: 'propRoutingInputStatus', read: (cue) => readInput(getCueAudioInputValue(cue)) },
  ];
}

/**
 * 'unknown' leaves out isGood, so that the text is drawn without a mark while nothing is decided.
 */
const OUTPUT_STATUS = {
  online: { text: 'Connected', isGood: true },
  offline: { text: 'Disconnected', isGood: false },
  unknown: { text: 'Checking...' },
  'not-configured': { text: 'Not Configured', isGood: false },
} satisfies Record<string, Status>;

export function getAudioProfileSampleRateText(
  profile: DeepReadonly<AudioProfile> | undefined,
): string {
  // The first rate that isn't zero or absent wins. 48000 reads '48000 Hz', while 48 is below the
  // limit and gives the same text as no rate.
  const rate = profile?.sampleRate || profile?.playbackFormatProfile?.sampleRate || 0;
  return rate >= 1000 ? `${rate} Hz` : 'From Audio Settings';
}
