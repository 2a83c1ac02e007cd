import type { DeepReadonly } from '../../../morvane-core/deep-readonly';
import type { AudioProfile } from '../../../morvane-core/settings/profiles';
import { resolveSavedAudioProfileReference } from '../../../morvane-core/sound/audio-profiles';
import type { Cue, CueFields } from './cue';
import { isNonPlayableCue } from './cue-types';

export const DEFAULT_COLOR = '#8b949e';

/** Fields for which a Section, a heading in the list, has no use. */
const NOT_OF_SECTIONS = [
  'duration',
  'preWait',
  'postWait',
  'autoFollow',
  'loopMode',
  'loopCount',
  'loopEnabled',
  'loop',
  'loopIn',
  'loopOut',
  'startTime',
  'endTime',
  'releaseMode',
  'groupPlaybackMode',
  'playlistMode',
  'groupLoopMode',
  'groupLoopCount',
  'videoOutput',
  'devampTarget',
  'actionCueId',
  'file',
  'startRules',
  'fadeInEnabled',
  'fadeInTime',
  'fadeOutEnabled',
  'fadeOutTime',
  'stopFadeEnabled',
  'stopFadeTime',
  'audioOutput',
  'routingInputDeviceId',
  'routingInputChannels',
] as const satisfies (keyof CueFields)[];

/** The fields that every cue has to have and this one lacks. */
export function normalizeCueDefaults(cue: Cue): CueFields {
  if (isNonPlayableCue(cue)) return normalizeSectionCue(cue);
  const audioOutput = cue.audioOutput || 'default';
  const routingInputDeviceId = cue.routingInputDeviceId || 'default';
  const routingInputChannels = cue.routingInputChannels || 'stereo-1-2';
  const { routing } = cue;
  const isMirrored =
    routing?.outputDeviceId === audioOutput &&
    routing.inputDeviceId === routingInputDeviceId &&
    routing.inputChannels === routingInputChannels;
  return {
    armed: cue.armed ?? true,
    color: getColor(cue),
    ...(cue.type === 'Video' && { videoOutput: cue.videoOutput || 'auto' }),
    audioOutput,
    audioSampleRate: cue.audioSampleRate || '48 kHz',
    routingInputDeviceId,
    routingInputChannels,
    routing: isMirrored
      ? routing
      : {
          ...routing,
          outputDeviceId: audioOutput,
          inputDeviceId: routingInputDeviceId,
          inputChannels: routingInputChannels,
        },
  };
}

function normalizeSectionCue(cue: Cue): CueFields {
  return {
    ...Object.fromEntries(NOT_OF_SECTIONS.map((field) => [field, undefined])),
    type: 'Section',
    name: cue.name || 'SECTION',
    notes: cue.notes ?? '',
    armed: cue.armed !== false,
    color: getColor(cue),
  };
}

/** The cue's colour as "#rrggbb". Other programs write it without the "#". */
function getColor({ color }: Cue): string {
  return /^[0-9a-f]{6}$/i.test(color) ? `#${color}` : color || DEFAULT_COLOR;
}

/** The colour of a row. A show may hold any text there, and only a colour may reach the styles. */
export function getRowColor(color: string): string {
  return /^#[0-9a-f]{6}$/i.test(color) ? color : DEFAULT_COLOR;
}

/** The cue with these fields changed. Only for a cue that stands in no list yet. */
export function withFields(cue: Cue, fields: CueFields): Cue {
  const record = { ...cue, ...fields };
  // A plain copy shares its hidden class with the others, which makes big lists far quicker to read.
  return { ...record };
}

/** The audio output as cues store it: a profile's id, also of one that isn't there, or "default". */
export function savedAudioOutput(
  outputs: readonly DeepReadonly<AudioProfile>[],
  reference: string | undefined,
): string {
  const saved = resolveSavedAudioProfileReference(outputs, reference, {
    migrateLegacyDefault: true,
  });
  if (saved.state === 'resolved') return saved.profile.id;
  return saved.state === 'missing' ? saved.reference : 'default';
}
