import { isRecord } from '../../morvane-core/settings/stored-values';
import type { Cue } from '../show-model';

/** Whether there is sound in the cue's file. Older shows say it in other ways than today's. */
export function resolveCueEmbeddedAudioState(cue: Cue): boolean | undefined {
  const media: unknown = cue.mvmedia;
  if (!isRecord(media)) return undefined;
  const { audio } = media;
  const said = firstFlag(media.hasAudio, media.audioPresent, audio);
  if (said !== undefined || !isRecord(audio)) return said;
  // Sound that is described is there, even if nothing says so.
  const isDescribed = Object.keys(audio).length > 0 || undefined;
  return firstFlag(audio.present, audio.hasAudio, audio.exists) ?? isDescribed;
}

function firstFlag(...values: readonly unknown[]): boolean | undefined {
  return values.find((value) => typeof value === 'boolean');
}
