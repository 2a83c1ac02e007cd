import type { Needs } from '../../services';
import { type Cue, getCueFilePath, mediaLengthFields } from '../../show-model';

/**
 * Finds out how long the cue's file is when the show doesn't say exactly: older shows know whole
 * seconds only. Rejects with what is wrong with the file.
 */
export async function ensureNativeHybridDurationForPreparation(
  { bridge, show }: Needs<'bridge' | 'show'>,
  cue: Cue,
): Promise<void> {
  if (cue.durationSeconds || cue.mvmedia?.durationSeconds) return;
  const path = getCueFilePath(cue);
  const reply = await bridge.inspectMedia(path, true);
  if (!reply.ok) throw new Error(reply.error || `${path} could not be read.`);
  const fields =
    cue.file && getCueFilePath(cue) === path && mediaLengthFields(cue, reply.durationSeconds);
  if (!fields) return;
  const nativeHybridDurationSource = 'native-media-probe';
  show.edit({ unsaved: false }, (write) => {
    write.cue(cue, {
      ...fields,
      mvmedia: fields.mvmedia && { ...fields.mvmedia, nativeHybridDurationSource },
    });
  });
}
