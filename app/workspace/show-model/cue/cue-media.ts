import type { MediaInspection } from '../../../bridge/requests/media';
import { getLocalPath } from '../../../morvane-core/file-address';
import type { Cue } from './cue';

/**
 * Where the cue's file lies on this machine. Empty when it lies elsewhere, or when this page alone has
 * it: then it came from no folder.
 */
export function getCueFilePath({ file, fileObjectUrl }: Cue): string {
  return fileObjectUrl ? '' : getLocalPath(file ?? '');
}

/** What is known of a cue's file. What the last inspection couldn't tell stays as it was. */
export interface MediaRecord {
  format: 'mvmedia';
  version: 2;
  mediaType: 'Audio' | 'Video';
  sourcePath: string;
  /** 0 when unknown. */
  durationSeconds: number;
  durationDisplay: string;
  container?: MediaInspection['container'] | null;
  video?: MediaInspection['video'] | null;
  /** Older shows only say whether the file holds sound. */
  audio?: MediaInspection['audio'] | boolean | null;
  hasAudio?: boolean;
  /** The file that this was learnt from. */
  sourceIdentity?: MediaInspection['sourceIdentity'] | null;
  inspection?:
    | { status: 'complete'; provider: string }
    | { status: 'failed' | 'unavailable'; provider: string; error: string; code: string };
  /** ISO time. */
  analyzedAt?: string;
  nativeAudioPreparationPlan?: Record<string, unknown>;
  nativeHybridDurationSource?: string;
}
