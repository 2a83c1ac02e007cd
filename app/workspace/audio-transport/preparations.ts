import type { Handle, PreparationReply, PreparedAudio } from '../../bridge/requests/media';
import type { Needs } from '../services';
import type { Holdings } from './holdings';

/** Sound of a file, to be decoded by the main process. */
export interface WantedSound {
  path: string;
  sampleRate: number;
  /** Missing: the whole file. */
  range?: { startSeconds: number; seconds: number };
  /** Ranges of one stream continue one decoding, so that they join by themselves. */
  stream?: string;
}

/** Decoded sound, held in the main process. */
export interface PreparedSound extends Pick<PreparedAudio, 'sampleRate' | 'channels'> {
  leaseHandle: Handle;
  frameCount: number;
  /** Some frames of it, for the page itself. */
  read(first: number, count: number): Promise<Float32Array>;
  release(): void;
}

/**
 * The same sound is decoded and held once, whoever asks for it, so what the window has made ready
 * is there at once. It belongs to the file as it is now: written anew, it is decoded anew.
 */
export interface Preparations {
  /** Holds the sound once it is ready, until the returned end. Rejects with what is wrong. */
  ready(wanted: WantedSound, holdings: Holdings, timeoutMs?: number): Promise<() => void>;
  /** The same, to be played. */
  take(wanted: WantedSound, holdings: Holdings, timeoutMs?: number): Promise<PreparedSound>;
}

export const RANGE_TIMEOUT_MS = 12_000;
const CHANNELS = 2;
const LONGEST_POLL_MS = 25;

export function createPreparations({ bridge, clock }: Needs<'bridge' | 'clock'>): Preparations {
  function ask({ path, sampleRate, range, stream }: WantedSound) {
    if (!range) return bridge.prepareNativeAudio(path, sampleRate, CHANNELS);
    const { startSeconds, seconds } = range;
    return stream
      ? bridge.prepareNativeAudioSequentialRange(
          path,
          sampleRate,
          CHANNELS,
          stream,
          startSeconds,
          seconds,
        )
      : bridge.prepareNativeAudioRange(path, sampleRate, CHANNELS, startSeconds, seconds);
  }

  async function begin(wanted: WantedSound, holdings: Holdings, timeoutMs = RANGE_TIMEOUT_MS) {
    const { preparationHandle: handle } = unwrapNativePreparationResult(await ask(wanted));
    const release = holdings.own(() => void bridge.releaseNativePreparedAudio(handle));
    try {
      await isReady(wanted.path, handle, holdings, clock.now() + timeoutMs);
    } catch (error) {
      release();
      throw error;
    }
    return { handle, release };
  }

  async function isReady(path: string, handle: Handle, holdings: Holdings, latest: number) {
    // What is ready already answers within a millisecond or two.
    for (let pause = 1; ; pause = Math.min(LONGEST_POLL_MS, pause * 2)) {
      holdings.check();
      const { state, error } = unwrapNativePreparationResult(
        await bridge.getNativeAudioPreparationState(handle),
      );
      if (state === 'ready') return holdings.check();
      if (state === 'failed' || state === 'cancelled') {
        throw new Error(error || `${path} could not be prepared.`);
      }
      if (clock.now() > latest) {
        throw new Error(`PREPARED_AUDIO_NOT_READY: ${path} could not be decoded in time.`);
      }
      await new Promise<void>((resolve) => clock.after(pause, resolve));
    }
  }

  return {
    ready: async (...wanted) => (await begin(...wanted)).release,

    async take(wanted, holdings, timeoutMs) {
      const { handle, release: releasePreparation } = await begin(wanted, holdings, timeoutMs);
      const lease = async (first: number, count: number) => {
        const { pcm, ...rest } = unwrapNativePreparationResult(
          await bridge.acquireNativePreparedAudio(handle, { first, count }),
        );
        const end = () => void bridge.releaseNativePreparedAudioLease(rest.leaseHandle);
        return { pcm, ...rest, release: holdings.own(end) };
      };
      try {
        const { pcm: _, release: releaseLease, ...sound } = await lease(0, 0);
        holdings.check();
        return {
          ...sound,
          async read(first, count) {
            const part = await lease(first, count);
            part.release();
            return part.pcm;
          },
          release() {
            releaseLease();
            releasePreparation();
          },
        };
      } catch (error) {
        releasePreparation();
        throw error;
      }
    },
  };
}

export function unwrapNativePreparationResult<Payload>(reply: PreparationReply<Payload>): Payload {
  if (reply.ok) return reply.result;
  throw new Error(reply.error.message);
}
