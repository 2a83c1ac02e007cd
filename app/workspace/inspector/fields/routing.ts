/*
 * Describes the controls that choose where a cue's picture and sound go and where its sound comes
 * from. The descriptions hold no state of their own: show reads the cue, enter returns the
 * properties to change, and choices builds a list from the profiles in the settings. Several
 * values sit both flat on the cue and nested in a routing object, and such an entry writes the two
 * together so that they agree.
 */
import {
  getAudioProfileByValue,
  resolveSavedAudioProfileReference,
} from '../../../morvane-core/sound/audio-profiles';
import {
  ensureVideoSelectedZones,
  getVideoPlaybackMode,
  getVideoProfileForRoute,
  isVideoOutputGone,
  normalizeVideoCueRouteValue,
  normalizeVideoPlaybackMode,
} from '../../../morvane-core/video/video-routes';
import type { Needs } from '../../services';
import {
  getCueAudioInputValue,
  getCueAudioOutputValue,
  MEDIA_SOURCE_TYPES,
} from '../../show-model';
import { type Field, textField } from '../editing/field';
import {
  buildAudioChannelOptions,
  getAudioOutputChoices,
  getInputDeviceChoices,
  getVideoOutputChoices,
} from '../routing/choices';
import { getAudioProfileSampleRateText } from '../routing/readouts';

const VIDEO = ['Video'] as const;

export function createRoutingFields({
  settings,
  mixer,
}: Needs<'settings' | 'mixer'>): readonly Field[] {
  // Both are functions, so that fields built once still read the settings as they are at each
  // call.
  const audio = () => settings.document.audio;
  const videoOutputs = () => settings.document.video.outputProfiles;

  return [
    textField({
      id: 'propVideoOutput',
      types: VIDEO,
      several: true,
      stored: 'leaving',
      // A route whose output is gone is shown as it was saved, so the cue's choice stays visible.
      // Otherwise the id of the profile is shown, or nothing when no profile fits.
      show: ({ videoOutput = '' }) =>
        isVideoOutputGone(videoOutputs(), videoOutput)
          ? videoOutput
          : (getVideoProfileForRoute(videoOutputs(), videoOutput)?.id ?? ''),
      enter: (_cue, route) => ({ videoOutput: normalizeVideoCueRouteValue(videoOutputs(), route) }),
      choices: (cue) => getVideoOutputChoices(videoOutputs(), cue?.videoOutput),
    }),
    textField({
      id: 'propVideoPlaybackMode',
      types: VIDEO,
      several: true,
      stored: 'leaving',
      show: getVideoPlaybackMode,
      // The spread keeps the rest of videoRouting, such as the zones chosen earlier, when only the
      // mode changes.
      enter(cue, text) {
        const playbackMode = normalizeVideoPlaybackMode(text);
        return {
          videoPlaybackMode: playbackMode,
          videoRouting: { ...cue.videoRouting, playbackMode },
        };
      },
    }),
    textField({
      id: 'propSelectedZones',
      types: VIDEO,
      several: true,
      showsLast: true,
      stored: 'leaving',
      // One selected cue in another playback mode is enough to hide the row for all of them.
      isUsed: (cue) => getVideoPlaybackMode(cue) === 'selected-zones',
      show: (cue) => JSON.stringify(ensureVideoSelectedZones(cue)),
      // The entry is a JSON list of zone ids, the form that show returns, so a selection that is
      // unchanged compares equal as text.
      enter(cue, text) {
        const selectedZoneIds: string[] = JSON.parse(text);
        return {
          selectedVideoZoneIds: selectedZoneIds,
          videoRouting: { ...cue.videoRouting, selectedZoneIds },
        };
      },
      choices(cue) {
        const output = getVideoProfileForRoute(videoOutputs(), cue?.videoOutput);
        return (output?.zones ?? []).map(({ id, name }) => ({ value: id, text: name }));
      },
    }),
    textField({
      id: 'propAudioOutput',
      types: MEDIA_SOURCE_TYPES,
      several: true,
      stored: 'leaving',
      show(cue) {
        const reference = getCueAudioOutputValue(cue);
        const saved = resolveSavedAudioProfileReference(audio().outputProfiles, reference);
        // A missing profile keeps its saved reference on show. A cue without any usable reference
        // shows 'default'.
        if (saved.state === 'missing') return saved.reference;
        return saved.state === 'resolved' ? saved.profile.id : 'default';
      },
      enter(cue, audioOutput) {
        // Takes outputProfileFallback out of the copy, so that it doesn't outlast a new choice of
        // output. The other routing properties are kept.
        const { outputProfileFallback: _, ...routing } = cue.routing ?? {};
        const profile = getAudioProfileByValue(audio().outputProfiles, 'output', audioOutput);
        return {
          audioOutput,
          audioSampleRate: getAudioProfileSampleRateText(profile),
          routing: { ...routing, outputDeviceId: audioOutput },
        };
      },
      choices: (cue) =>
        getAudioOutputChoices(
          audio().outputProfiles,
          cue ? getCueAudioOutputValue(cue) : '',
          ({ id }) => mixer.getOutputAvailability(id) === 'offline',
        ),
    }),
    textField({
      id: 'propRoutingInputDevice',
      types: MEDIA_SOURCE_TYPES,
      several: true,
      stored: 'leaving',
      show: getCueAudioInputValue,
      // The channel begins anew, since another device may have fewer of them.
      enter: (_cue, device) => ({
        routingInputDeviceId: device,
        routingInputChannels: 'stereo-1-2',
      }),
      choices: () => getInputDeviceChoices(audio().inputProfiles),
    }),
    textField({
      id: 'propRoutingInputChannels',
      types: MEDIA_SOURCE_TYPES,
      several: true,
      stored: 'leaving',
      // The flat property wins over the nested one, and an empty text counts as unset.
      show: (cue) => cue.routingInputChannels || cue.routing?.inputChannels || 'stereo-1-2',
      enter: (_cue, routingInputChannels) => ({ routingInputChannels }),
      choices(cue) {
        const device = cue ? getCueAudioInputValue(cue) : 'default';
        // The channels on offer depend on the device of the cue. Without a matching profile the
        // list is built for 0 channels.
        const profile = getAudioProfileByValue(audio().inputProfiles, 'input', device);
        return buildAudioChannelOptions(profile?.inputChannels ?? 0);
      },
    }),
  ];
}
