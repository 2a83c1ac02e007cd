import type { Needs } from '../../services';
import { type Cue, mediaLengthFields } from '../../show-model';
import { getNativePreparationLocalPath } from './preparation-plan';

/**
 * Finds out how long the cue's file is when the show doesn't say exactly: older shows know whole
 * seconds only. Rejects with what is wrong with the file.
 */
export async function ensureNativeHybridDurationForPreparation(
  { bridge, show }: Needs<'bridge' | 'show'>,
  cue: Cue,
): Promise<void> {
  if (cue.durationSeconds || cue.mvmedia?.durationSeconds) return;
  const path = getNativePreparationLocalPath(cue);
  const reply = await bridge.inspectMedia(path);
  if (!reply.ok) throw new Error(reply.error || `${path} could not be read.`);
  const fields =
    cue.file &&
    getNativePreparationLocalPath(cue) === path &&
    mediaLengthFields(cue, reply.durationSeconds);
  if (!fields) return;
  const nativeHybridDurationSource = 'native-media-probe';
  show.edit({ unsaved: false }, (write) => {
    write.cue(cue, {
      ...fields,
      mvmedia: fields.mvmedia && { ...fields.mvmedia, nativeHybridDurationSource },
    });
  });
}
