/** The media module as the main process uses it: whatever happens, an operation answers. */
import type { Handle, PreparedAudio } from '../../bridge/requests/media';
import { errorText } from '../../morvane-core/error-text';
import { loadModule } from '../load-module';
import type { LookAtFile, MediaModule, MediaReply } from './module';

export type { WaveformJob } from './module';

export interface NativeMedia
  extends Omit<MediaModule, 'useDecoder' | 'getLeasedAudio' | 'shutdownPreparationManager'> {
  isAvailable(): boolean;
  /** Why the module isn't available; null when it is. */
  getLoadError(): string | null;
  shutdownPreparationManager(): MediaReply | { ok: true; skipped: true };
  /**
   * The samples that a page holds by this lease, so that they reach the mixer without passing
   * through the page. They lie in memory that threads share, so posting them to another thread
   * copies nothing. Whoever needs them beyond the lease has to `hold` them (`shared-samples.ts`).
   */
  leasedPcm(lease: Handle): PreparedAudio | null;
}

/** `folder` is this one in the built application, `ffmpeg` the program that decodes. */
export function loadNativeMedia(
  folder: string,
  ffmpeg: string,
  lookAtFile: LookAtFile,
): NativeMedia {
  const { module, error } = loadModule<MediaModule>(folder, 'morvane-media');

  function call<Name extends keyof MediaModule>(
    name: Name,
    ...args: Parameters<MediaModule[Name]>
  ): ReturnType<MediaModule[Name]> | ReturnType<typeof failure> {
    const operation = module?.[name] as
      | ((...args: Parameters<MediaModule[Name]>) => ReturnType<MediaModule[Name]>)
      | undefined;
    if (!operation) {
      const why = error ?? 'Tavolen native media addon is unavailable.';
      return failure('MEDIA_NATIVE_UNAVAILABLE', why);
    }
    try {
      return operation(...args);
    } catch (thrown) {
      return failure('MEDIA_NATIVE_EXCEPTION', errorText(thrown));
    }
  }

  call('useDecoder', ffmpeg, lookAtFile);
  return {
    isAvailable: () => module !== null,
    getLoadError: () => error,
    leasedPcm(lease) {
      const reply = call('getLeasedAudio', lease);
      return reply.ok ? reply.result : null;
    },

    openMedia: (file) => call('openMedia', file),
    getMediaInfo: (media) => call('getMediaInfo', media),
    releaseMedia: (media) => call('releaseMedia', media),
    startWaveformAnalysis: (media) => call('startWaveformAnalysis', media),
    getJobStatus: (job) => call('getJobStatus', job),
    getWaveformRange: (...range) => call('getWaveformRange', ...range),
    cancelJob: (job) => call('cancelJob', job),
    releaseJob: (job) => call('releaseJob', job),

    prepareAudio: (...sound) => call('prepareAudio', ...sound),
    prepareAudioRange: (...range) => call('prepareAudioRange', ...range),
    prepareAudioSequentialRange: (...range) => call('prepareAudioSequentialRange', ...range),
    resetAudioSequentialStream: (stream) => call('resetAudioSequentialStream', stream),
    getPreparationState: (preparation) => call('getPreparationState', preparation),
    cancelPreparation: (preparation) => call('cancelPreparation', preparation),
    releasePreparedAudio: (preparation) => call('releasePreparedAudio', preparation),
    acquirePreparedAudio: (preparation) => call('acquirePreparedAudio', preparation),
    releasePreparedAudioLease: (lease) => call('releasePreparedAudioLease', lease),
    getPreparationStats: () => call('getPreparationStats'),
    shutdownPreparationManager() {
      if (!module?.shutdownPreparationManager) return { ok: true, skipped: true };
      return call('shutdownPreparationManager');
    },
  };
}

const failure = (code: string, message: string) =>
  ({ ok: false, apiVersion: 1, error: { code, message } }) as const;

/** A failed operation, for callers who work with exceptions. */
export class NativeMediaError extends Error {
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

export function unwrapNativeMediaResult<Payload>(reply: MediaReply<Payload>): Payload {
  if (reply.ok) return reply.result;
  throw new NativeMediaError(reply.error.code, reply.error.message);
}
