import type { MediaInspection } from '../../../bridge/requests/media';
import { getLocalPath } from '../../../morvane-core/file-address';
import {
  asStored,
  type FieldsOf,
  type Reader,
  readerOfFields,
  readFlag,
  readNumber,
  readRecord,
  readText,
} from '../../../morvane-core/settings/field-readers';
import { recordOf } from '../../../morvane-core/settings/stored-values';
import type { Cue } from './cue';

/**
 * Where the cue's file lies on this machine. Empty when it lies elsewhere, or when this page alone has
 * it: then it came from no folder.
 */
export function getCueFilePath({ file, fileObjectUrl }: Cue): string {
  return fileObjectUrl ? '' : getLocalPath(file ?? '');
}

const readAudio = readerOfFields({ present: readFlag });

const MEDIA = {
  format: asStored<'mvmedia'>(),
  version: asStored<2>(),
  mediaType: asStored<'Audio' | 'Video'>(),
  sourcePath: asStored<string>(),
  /** 0 when unknown. */
  durationSeconds: readNumber,
  durationDisplay: readText,
  container: readerOfFields({
    formatName: readText,
    formatLongName: readText,
    beginSeconds: readNumber,
  }),
  video: readerOfFields({ present: readFlag, codec: readText, codecLongName: readText }),
  /** Older shows only say whether the file holds sound. */
  audio: (stored: unknown) => readFlag(stored) ?? readAudio(stored),
  hasAudio: readFlag,
  /** The file that this was learnt from. */
  sourceIdentity: readIdentity,
  inspection: asStored<
    | { status: 'complete'; provider: string }
    | { status: 'failed' | 'unavailable'; provider: string; error: string; code: string }
  >(),
  /** ISO time. */
  analyzedAt: asStored<string>(),
  nativeAudioPreparationPlan: readRecord,
  nativeHybridDurationSource: asStored<string>(),
};

/**
 * What is known of a cue's file. What the last inspection couldn't tell stays as it was. Other
 * versions may have stored less, or more, which is kept.
 */
export interface MediaRecord extends FieldsOf<typeof MEDIA> {}

export const readMediaRecord: Reader<MediaRecord> = readerOfFields(MEDIA);

function readIdentity(stored: unknown): MediaInspection['sourceIdentity'] | undefined {
  const { sizeBytes, modifiedMs } = recordOf(stored);
  const isRead = typeof sizeBytes === 'number' && typeof modifiedMs === 'number';
  return isRead ? { sizeBytes, modifiedMs } : undefined;
}
