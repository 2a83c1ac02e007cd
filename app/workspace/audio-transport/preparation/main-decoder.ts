import type { Handle, PreparationReply, PreparedAudio } from '../../../bridge/requests/media';
import type { Pcm } from '../../../bridge/requests/voices';
import type { Needs } from '../../services';
import type { Holdings } from '../holdings';

/** Sound of a file, to be decoded by the main process. */
export interface WantedSound {
  path: string;
  sampleRate: number;
  /** Less comes where the file ends. */
  range: { startSeconds: number; seconds: number };
  /** Ranges of one stream continue one decoding: they join, whatever becomes of the file meanwhile. */
  stream?: string;
}

/** Decoded sound, held in the main process, or in the page when that has decoded it. */
export interface PreparedSound extends Pick<PreparedAudio, 'sampleRate' | 'channels'> {
  frameCount: number;
  /** For an engine: all of the sound from this frame on. */
  pcmFrom(first: number): Pcm;
  /** Some frames of the sound, for the page itself. */
  read(first: number, count: number): Promise<Float32Array>;
  letGo(): void;
}

export interface Patience {
  timeoutMs?: number;
  /**
   * Nobody waits to hear the sound, so the main process is asked less often whether it is ready.
   */
  isForLater?: boolean;
}

/**
 * Has the main process decode the sound of files. The same sound is decoded and held once, whoever
 * asks for it, so what was readied ahead of GO is there at once. A file that was written anew is
 * decoded anew.
 */
export interface MainDecoder {
  /**
   * Resolves once the sound is ready. It is held until `holdings` end. Rejects with what is wrong,
   * and holds nothing then.
   */
  ready(wanted: WantedSound, holdings: Holdings, patience?: Patience): Promise<void>;
  /** As `ready`, and answers the sound to be played. */
  take(wanted: WantedSound, holdings: Holdings, patience?: Patience): Promise<PreparedSound>;
}

const RANGE_TIMEOUT_MS = 12_000;
/** A sound may wait so long until others are decoded; only then its own time begins. */
const LONGEST_QUEUE_MS = 60_000;
const CHANNELS = 2;
const LONGEST_POLL_MS = 25;
/** For sound that nobody waits to hear. Until it is fetched, it takes up memory. */
const POLL_FOR_LATER_MS = 60;

export function createMainDecoder({ bridge, clock }: Needs<'bridge' | 'clock'>): MainDecoder {
  function ask({ path, sampleRate, range, stream }: WantedSound) {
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

  /** Has the sound decoded, and holds it from then on. */
  async function hold(wanted: WantedSound, holdings: Holdings, patience: Patience = {}) {
    const { timeoutMs = RANGE_TIMEOUT_MS, isForLater } = patience;
    holdings.check();
    const { preparationHandle: handle } = unwrapNativePreparationResult(await ask(wanted));
    const release = holdings.own(() => void bridge.releaseNativePreparedAudio(handle));
    const beganAt = clock.now();
    let latest = beganAt + timeoutMs;

    async function untilReady(): Promise<void> {
      for (let pause = 1; ; pause = Math.min(LONGEST_POLL_MS, pause * 2)) {
        const { state, error } = await stateOf(handle);
        holdings.check();
        if (state === 'ready') return;
        if (state === 'failed' || state === 'cancelled') {
          throw new Error(error || `${wanted.path} could not be prepared.`);
        }
        const now = clock.now();
        if (state === 'queued' && now < beganAt + LONGEST_QUEUE_MS) latest = now + timeoutMs;
        if (now > latest) {
          throw new Error(`PREPARED_AUDIO_NOT_READY: ${wanted.path} could not be decoded in time.`);
        }
        await new Promise<void>((resolve) =>
          clock.after(isForLater ? POLL_FOR_LATER_MS : pause, resolve),
        );
      }
    }
    return {
      handle,
      release,
      untilReady: () =>
        untilReady().catch((error) => {
          release();
          throw error;
        }),
    };
  }

  async function stateOf(handle: Handle) {
    return unwrapNativePreparationResult(await bridge.getNativeAudioPreparationState(handle));
  }

  async function lease(handle: Handle, holdings: Holdings, first: number, count: number) {
    const reply = await bridge.acquireNativePreparedAudio(handle, { first, count });
    if (!reply.ok) return null;
    const { leaseHandle } = reply.result;
    const end = () => void bridge.releaseNativePreparedAudioLease(leaseHandle);
    return { ...reply.result, release: holdings.own(end) };
  }

  return {
    async ready(wanted, holdings, patience) {
      const { untilReady } = await hold(wanted, holdings, patience);
      await untilReady();
    },

    async take(wanted, holdings, patience) {
      const { handle, release, untilReady } = await hold(wanted, holdings, patience);
      const leaseAll = () => lease(handle, holdings, 0, 0);
      // What is ready already is there at once.
      const leased = (await leaseAll()) ?? (await untilReady().then(leaseAll));
      if (!leased) throw new Error(`${wanted.path} is not held any more.`);
      const { leaseHandle, sampleRate, channels, frameCount, ...held } = leased;
      return {
        sampleRate,
        channels,
        frameCount,
        pcmFrom: (first) => ({ leaseHandle, first }),
        async read(first, count) {
          const part = await lease(handle, holdings, first, count);
          part?.release();
          return part?.pcm ?? new Float32Array(0);
        },
        letGo() {
          held.release();
          release();
        },
      };
    },
  };
}

function unwrapNativePreparationResult<Payload>(reply: PreparationReply<Payload>): Payload {
  if (reply.ok) return reply.result;
  throw new Error(reply.error.message);
}
