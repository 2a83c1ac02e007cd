import type { MediaInspection } from '../../../bridge/requests/media';
import { getLocalPath } from '../../../morvane-core/file-address';
import {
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

/**
 * What is known of a cue's file. What the last inspection couldn't tell stays as it was. Other
 * versions may have stored less, or more, which is kept.
 */
export interface MediaRecord {
  format?: 'mvmedia';
  version?: 2;
  mediaType?: 'Audio' | 'Video';
  sourcePath?: string;
  /** 0 when unknown. */
  durationSeconds?: number;
  durationDisplay?: string;
  container?: { formatName?: string; formatLongName?: string };
  video?: { present?: boolean; codec?: string; codecLongName?: string };
  /** Older shows only say whether the file holds sound. */
  audio?: boolean | { present?: boolean };
  hasAudio?: boolean;
  /** The file that this was learnt from. */
  sourceIdentity?: MediaInspection['sourceIdentity'];
  inspection?:
    | { status: 'complete'; provider: string }
    | { status: 'failed' | 'unavailable'; provider: string; error: string; code: string };
  /** ISO time. */
  analyzedAt?: string;
  nativeAudioPreparationPlan?: Record<string, unknown>;
  nativeHybridDurationSource?: string;
}

const readAudio = readerOfFields({ present: readFlag });

export const readMediaRecord = readerOfFields<MediaRecord>({
  durationSeconds: readNumber,
  durationDisplay: readText,
  container: readerOfFields({ formatName: readText, formatLongName: readText }),
  video: readerOfFields({ present: readFlag, codec: readText, codecLongName: readText }),
  audio: (stored) => readFlag(stored) ?? readAudio(stored),
  hasAudio: readFlag,
  sourceIdentity: readIdentity,
  nativeAudioPreparationPlan: readRecord,
});

function readIdentity(stored: unknown): MediaRecord['sourceIdentity'] {
  const { sizeBytes, modifiedMs } = recordOf(stored);
  const isRead = typeof sizeBytes === 'number' && typeof modifiedMs === 'number';
  return isRead ? { sizeBytes, modifiedMs } : undefined;
}
