import type { Handlers, PageLoad } from '../../bridge/operations';
import type {
  Handle,
  Preparation,
  PreparationReply,
  PreparedAudio,
} from '../../bridge/requests/media';
import { errorText } from '../../morvane-core/error-text';
import type { MediaEngine } from '../../morvane-native/media';
import { createPageHoldings } from '../page-holdings';

type Sounds = MediaEngine['preparations'];

/** Sound that pages have decoded ahead of GO. What a page doesn't give back ends with it. */
export function createPreparationRequests(sounds: Sounds) {
  const release = (preparation: Handle) =>
    answer(() => sounds.release(preparation) && { released: true });
  const releaseLease = (lease: Handle) =>
    answer(() => sounds.releaseLease(lease) && { released: true });
  const endStream = (stream: string) => done(() => sounds.endStream(stream));

  const preparations = createPageHoldings<Handle>(release);
  const leases = createPageHoldings<Handle>(releaseLease);
  const streams = createPageHoldings<string>(endStream);

  /** What all three ways to prepare have in common. */
  function prepare(
    from: PageLoad,
    kind: 'audio' | 'audio range' | 'sequential audio',
    wanted: Parameters<Sounds['prepare']>[0],
  ): PreparationReply<Preparation> {
    const file = wanted.file.trim();
    if (file === '' || /^(blob|https?):/i.test(file)) {
      return refusal(
        'NATIVE_MEDIA_LOCAL_FILE_REQUIRED',
        `Native ${kind} preparation requires a local media file path.`,
      );
    }
    if (wanted.stream === '') {
      return refusal(
        'NATIVE_AUDIO_SEQUENTIAL_STREAM_ID_REQUIRED',
        'A sequential stream ID is required.',
      );
    }
    if (wanted.stream !== undefined) streams.take(from, wanted.stream);
    return answer(() => {
      const preparationHandle = sounds.prepare({ ...wanted, file });
      preparations.take(from, preparationHandle);
      return { preparationHandle, state: 'queued' };
    });
  }

  return {
    pageGone(page: PageLoad): void {
      preparations.end(page);
      leases.end(page);
      streams.end(page);
    },
    handlers: {
      prepareNativeAudio: (from, file, ...format) =>
        prepare(from, 'audio', { file, ...soundFormat(...format) }),
      prepareNativeAudioRange: (from, file, rate, channels, ...seconds) =>
        prepare(from, 'audio range', {
          file,
          ...soundFormat(rate, channels),
          ...range(...seconds),
        }),
      prepareNativeAudioSequentialRange: (from, file, rate, channels, stream, ...seconds) =>
        prepare(from, 'sequential audio', {
          file,
          ...soundFormat(rate, channels),
          ...range(...seconds),
          stream: stream.trim(),
        }),
      resetNativeAudioSequentialStream(_from, stream) {
        streams.forget(stream);
        return endStream(stream);
      },

      getNativeAudioPreparationState: (_from, preparation) =>
        answer(() => sounds.state(preparation)),
      cancelNativeAudioPreparation: (_from, preparation) =>
        answer(() => sounds.cancel(preparation) && {}),
      releaseNativePreparedAudio(_from, preparation) {
        preparations.forget(preparation);
        return release(preparation);
      },
      acquireNativePreparedAudio(from, preparation, part) {
        const reply = answer(() => sounds.acquire(preparation));
        if (!reply.ok) return reply;
        leases.take(from, reply.result.leaseHandle);
        return part ? { ...reply, result: cut(reply.result, part) } : reply;
      },
      releaseNativePreparedAudioLease(_from, lease) {
        leases.forget(lease);
        return releaseLease(lease);
      },
      getNativeAudioPreparationStats: () => answer(() => sounds.stats()),
      shutdownNativeAudioPreparation: () => done(() => sounds.releaseAll()),
    } satisfies Partial<Handlers>,
  };
}

const soundFormat = (rate: number, channels: number) => ({
  sampleRate: Math.max(8000, rate),
  channels: Math.min(2, Math.max(1, channels)),
});

const range = (start: number, duration: number) => ({
  startSeconds: Math.max(0, start),
  durationSeconds: Math.max(0.001, duration),
});

function cut(audio: PreparedAudio, { first, count }: { first: number; count: number }) {
  const { pcm, channels } = audio;
  return { ...audio, pcm: pcm.subarray(first * channels, (first + count) * channels) };
}

/** What an operation tells, also when it throws. Null and false say that it doesn't know the sound. */
function answer<Payload extends object>(
  operation: () => Payload | null | false,
): PreparationReply<Payload> {
  try {
    const result = operation();
    return result
      ? { ok: true, apiVersion: 1, result }
      : failure('PREPARATION_NOT_FOUND', 'This sound is not prepared.');
  } catch (error) {
    return failure('MEDIA_NATIVE_EXCEPTION', errorText(error));
  }
}

const done = (operation: () => void) =>
  answer(() => {
    operation();
    return {};
  });

const failure = (code: string, message: string) =>
  ({ ok: false, apiVersion: 1, error: { code, message } }) as const;

/** What was asked for can't be begun. */
const refusal = (code: string, message: string) =>
  ({ ok: false, error: { code, message } }) as const;
