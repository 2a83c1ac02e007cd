import path from 'node:path';
import type { Preparation } from '../../../bridge/requests/media';
import type { MediaModule, MediaReply } from '../module';
import { PcmMemory } from './preparation/memory';
import { Preparations } from './preparation/preparations';
import { createMediaThread, type MediaThread } from './worker/media-thread';
import type { WantedSound } from './worker/messages';

const memory = new PcmMemory();
let thread: MediaThread | null = null;
const preparations = new Preparations(memory, (order) => thread?.send(order));

const done = <Payload>(result: Payload): MediaReply<Payload> => ({
  ok: true,
  apiVersion: 1,
  result,
});

function found<Payload>(result: Payload | null): MediaReply<Payload> {
  if (result !== null) return done(result);
  const message = 'This sound is no longer prepared, or not yet.';
  return { ok: false, apiVersion: 1, error: { code: 'PREPARATION_NOT_FOUND', message } };
}

function prepare(
  wanted: Pick<WantedSound, 'file' | 'sampleRate' | 'channels' | 'stream'>,
  startSeconds = 0,
  durationSeconds = Number.POSITIVE_INFINITY,
): MediaReply<Preparation> {
  const preparationHandle = preparations.prepare({
    ...wanted,
    file: path.resolve(wanted.file),
    from: Math.round(startSeconds * wanted.sampleRate),
    to: Math.round((startSeconds + durationSeconds) * wanted.sampleRate),
  });
  return done({ preparationHandle, state: 'queued' });
}

const media: Partial<MediaModule> = {
  useDecoder(ffmpeg) {
    thread = createMediaThread(
      { ffmpeg, memory: memory.shared },
      {
        onReport: ({ decoding, now }) => preparations.update(decoding, now),
        onLost: () => preparations.decodersLost(),
      },
    );
    return done({});
  },

  prepareAudio: (file, sampleRate, channels) => prepare({ file, sampleRate, channels }),
  prepareAudioRange: (file, sampleRate, channels, startSeconds, durationSeconds) =>
    prepare({ file, sampleRate, channels }, startSeconds, durationSeconds),
  prepareAudioSequentialRange: (file, sampleRate, channels, stream, ...range) =>
    prepare({ file, sampleRate, channels, stream }, ...range),
  resetAudioSequentialStream(stream) {
    thread?.send({ endStream: stream });
    return done({});
  },

  getPreparationState: (preparation) => found(preparations.state(preparation)),
  cancelPreparation: (preparation) => found(preparations.cancel(preparation) ? {} : null),
  releasePreparedAudio: (preparation) =>
    found(preparations.release(preparation) ? { released: true } : null),
  acquirePreparedAudio: (preparation) => found(preparations.acquire(preparation)),
  getLeasedAudio: (lease) => found(preparations.leased(lease)),
  releasePreparedAudioLease: (lease) =>
    found(preparations.releaseLease(lease) ? { released: true } : null),
  getPreparationStats: () => done(preparations.stats()),
  shutdownPreparationManager() {
    preparations.releaseAll();
    return done({});
  },
};

export const {
  useDecoder,
  prepareAudio,
  prepareAudioRange,
  prepareAudioSequentialRange,
  resetAudioSequentialStream,
  getPreparationState,
  cancelPreparation,
  releasePreparedAudio,
  acquirePreparedAudio,
  getLeasedAudio,
  releasePreparedAudioLease,
  getPreparationStats,
  shutdownPreparationManager,
} = media;
