import type { Handlers, PageLoad } from '../../bridge/operations';
import type { Handle, PreparationReply, PreparedAudio } from '../../bridge/requests/media';
import type { NativeMedia } from '../../morvane-native/media';
import { createPageHoldings } from '../page-holdings';

/** Sound that pages have decoded ahead of GO. What a page doesn't give back ends with it. */
export function createPreparationRequests(media: NativeMedia) {
  const preparations = createPageHoldings<Handle>(media.releasePreparedAudio);
  const leases = createPageHoldings<Handle>(media.releasePreparedAudioLease);
  const streams = createPageHoldings<string>(media.resetAudioSequentialStream);

  /** What all three ways to prepare have in common. */
  function prepare<Reply extends ReturnType<NativeMedia['prepareAudio']>>(
    from: PageLoad,
    kind: 'audio' | 'audio range' | 'sequential audio',
    path: string,
    begin: (file: string) => Reply,
  ): Reply | ReturnType<typeof refusal> {
    const file = path.trim();
    if (file === '' || /^(blob|https?):/i.test(file)) {
      return refusal(
        'NATIVE_MEDIA_LOCAL_FILE_REQUIRED',
        `Native ${kind} preparation requires a local media file path.`,
      );
    }
    const reply = begin(file);
    if (reply.ok) preparations.take(from, reply.result.preparationHandle);
    return reply;
  }

  return {
    pageGone(page: PageLoad): void {
      preparations.end(page);
      leases.end(page);
      streams.end(page);
    },
    handlers: {
      prepareNativeAudio: (from, path, rate, channels) =>
        prepare(from, 'audio', path, (file) =>
          media.prepareAudio(file, ...soundFormat(rate, channels)),
        ),
      prepareNativeAudioRange: (from, path, rate, channels, start, duration) =>
        prepare(from, 'audio range', path, (file) =>
          media.prepareAudioRange(file, ...soundFormat(rate, channels), ...range(start, duration)),
        ),
      prepareNativeAudioSequentialRange: (from, path, rate, channels, id, ...seconds) =>
        prepare(from, 'sequential audio', path, (file) => {
          const stream = id.trim();
          if (stream === '') {
            return refusal(
              'NATIVE_AUDIO_SEQUENTIAL_STREAM_ID_REQUIRED',
              'A sequential stream ID is required.',
            );
          }
          streams.take(from, stream);
          return media.prepareAudioSequentialRange(
            file,
            ...soundFormat(rate, channels),
            stream,
            ...range(...seconds),
          );
        }),
      resetNativeAudioSequentialStream(_from, stream) {
        streams.forget(stream);
        return media.resetAudioSequentialStream(stream);
      },

      getNativeAudioPreparationState: (_from, preparation) =>
        media.getPreparationState(preparation),
      cancelNativeAudioPreparation: (_from, preparation) => media.cancelPreparation(preparation),
      releaseNativePreparedAudio(_from, preparation) {
        preparations.forget(preparation);
        return media.releasePreparedAudio(preparation);
      },
      acquireNativePreparedAudio(from, preparation, part) {
        const reply = media.acquirePreparedAudio(preparation);
        if (!reply.ok) return reply;
        leases.take(from, reply.result.leaseHandle);
        return part ? { ...reply, result: cut(reply.result, part) } : reply;
      },
      releaseNativePreparedAudioLease(_from, lease) {
        leases.forget(lease);
        return media.releasePreparedAudioLease(lease);
      },
      getNativeAudioPreparationStats: () => media.getPreparationStats(),
      shutdownNativeAudioPreparation: () => media.shutdownPreparationManager(),
    } satisfies Partial<Handlers>,
  };
}

const soundFormat = (rate: number, channels: number) =>
  [Math.max(8000, rate), Math.min(2, Math.max(1, channels))] as const;

const range = (start: number, duration: number) =>
  [Math.max(0, start), Math.max(0.001, duration)] as const;

function cut(audio: PreparedAudio, { first, count }: { first: number; count: number }) {
  const { pcm, channels } = audio;
  return { ...audio, pcm: pcm.subarray(first * channels, (first + count) * channels) };
}

const refusal = (code: string, message: string): PreparationReply<never> => ({
  ok: false,
  error: { code, message },
});
