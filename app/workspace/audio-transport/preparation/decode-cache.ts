import type { Needs } from '../../services';
import { type Cue, getCueFilePath } from '../../show-model';
import { type DecodedPcm, resampleAudioBufferToInterleavedStereo } from './pcm';

/** Sound that the page decodes itself, for whoever can't take it from the main process. */
export interface DecodeCache {
  /** Decodes a file once for each rate, and anew when it was written over. */
  get(cue: Cue, sampleRate: number): Promise<DecodedPcm>;
  /** The output has changed, and nothing fits it any more. */
  clear(): void;
}

interface Entry {
  sound: Promise<DecodedPcm>;
  bytes: number;
}

const MOST_BYTES = 256 * 1024 * 1024;
const LONGEST_SECONDS = 3600;
/** The picture of a Video cue doesn't wait longer for its sound. */
const VIDEO_TIMEOUT_MS = 8000;

/** `decode` reads the file at an address. */
export function createDecodeCache(
  services: Needs<'bridge' | 'clock' | 'media'>,
  decode: (address: string) => Promise<AudioBuffer> = decodeInPage,
  mostBytes = MOST_BYTES,
): DecodeCache {
  /** The sound that was used last stands last. */
  const kept = new Map<string, Entry>();

  async function convert(address: string, sampleRate: number): Promise<DecodedPcm> {
    return resampleAudioBufferToInterleavedStereo(
      await decode(address),
      sampleRate,
      LONGEST_SECONDS,
    );
  }

  function dropOldest(): void {
    let held = [...kept.values()].reduce((sum, { bytes }) => sum + bytes, 0);
    for (const [key, { bytes }] of kept) {
      if (held <= mostBytes) return;
      kept.delete(key);
      held -= bytes;
    }
  }

  function decodeNew(key: string, address: string, sampleRate: number): Entry {
    const entry: Entry = { sound: convert(address, sampleRate), bytes: 0 };
    entry.sound.then(
      ({ buffer }) => {
        entry.bytes = buffer.byteLength;
        // A sound that is larger than all that may be kept drives no other out.
        if (entry.bytes > mostBytes) kept.delete(key);
        dropOldest();
      },
      () => kept.delete(key),
    );
    return entry;
  }

  /** Rejects when a film's sound takes too long. Once decoded, that is kept all the same. */
  function inTime<Sound>(cue: Cue, sound: Promise<Sound>): Promise<Sound> {
    if (cue.type !== 'Video') return sound;
    return new Promise((resolve, reject) => {
      const stopWaiting = services.clock.after(VIDEO_TIMEOUT_MS, () =>
        reject(
          new Error(
            `VIDEO_NATIVE_AUDIO_PRELOAD_TIMEOUT: native embedded-audio preparation exceeded ${VIDEO_TIMEOUT_MS} ms`,
          ),
        ),
      );
      sound.then(resolve, reject).finally(stopWaiting);
    });
  }

  return {
    async get(cue, sampleRate) {
      const address = services.media.getCueAudioSrc(cue);
      if (address === null) throw new Error(`Cue ${cue.number} has no sound.`);
      const path = getCueFilePath(cue);
      const file = path ? await services.bridge.inspectMedia(path) : null;
      const identity = file?.ok ? JSON.stringify(file.sourceIdentity) : '';
      const key = [address, identity, sampleRate].join('::');

      const entry = kept.get(key) ?? decodeNew(key, address, sampleRate);
      kept.delete(key);
      kept.set(key, entry);
      return inTime(cue, entry.sound);
    },
    clear: () => kept.clear(),
  };
}

async function decodeInPage(address: string): Promise<AudioBuffer> {
  const bytes = await (await fetch(address)).arrayBuffer();
  return new OfflineAudioContext(2, 1, 48_000).decodeAudioData(bytes);
}
