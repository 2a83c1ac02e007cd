import type { Needs } from '../services';
import type { Cue } from '../show-model';
import { type DecodedPcm, resampleAudioBufferToInterleavedStereo } from './pcm';
import { getNativePreparationLocalPath } from './preparation-plan';

/** Sound that the page decodes itself, for whoever can't take it from the main process. */
export interface DecodeCache {
  /** Decodes a file once for each rate, and anew when it was written over. */
  get(cue: Cue, sampleRate: number): Promise<DecodedPcm>;
  /** The output has changed, and nothing fits it any more. */
  clear(): void;
}

const MOST_BYTES = 256 * 1024 * 1024;
const LONGEST_SECONDS = 3600;

/** `decode` reads the file at an address. */
export function createDecodeCache(
  services: Needs<'bridge' | 'media'>,
  decode: (address: string) => Promise<AudioBuffer> = decodeInPage,
  mostBytes = MOST_BYTES,
): DecodeCache {
  /** What was used last stands last. Its size is known once it is decoded. */
  const kept = new Map<string, { sound: Promise<DecodedPcm>; bytes: number }>();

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

  return {
    async get(cue, sampleRate) {
      const address = services.media.getCueAudioSrc(cue);
      if (address === null) throw new Error(`Cue ${cue.number} has no sound.`);
      const file = await services.bridge.inspectMedia(getNativePreparationLocalPath(cue));
      const identity = file.ok ? JSON.stringify(file.sourceIdentity) : '';
      const key = [address, identity, sampleRate].join('::');

      const entry = kept.get(key) ?? { sound: convert(address, sampleRate), bytes: 0 };
      kept.delete(key);
      kept.set(key, entry);
      try {
        const sound = await entry.sound;
        entry.bytes = sound.buffer.byteLength;
        // One that is larger than all that may be kept takes nothing else along.
        if (entry.bytes > mostBytes) kept.delete(key);
        dropOldest();
        return sound;
      } catch (error) {
        kept.delete(key);
        throw error;
      }
    },
    clear: () => kept.clear(),
  };
}

async function decodeInPage(address: string): Promise<AudioBuffer> {
  const bytes = await (await fetch(address)).arrayBuffer();
  return new OfflineAudioContext(2, 1, 48_000).decodeAudioData(bytes);
}
