import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cuesOf } from '../../../../test/support/cue-outline';
import type { Services } from '../../services';
import type { Cue } from '../../show-model';
import { createDecodeCache } from './decode-cache';

const SECOND = 2 * 48_000 * Float32Array.BYTES_PER_ELEMENT;

test('decoded files are kept while they are used and fit, and as long as they stay the same', async () => {
  const decoded: string[] = [];
  const modified: Record<string, number> = {};
  const services = {
    bridge: {
      inspectMedia: async (path: string) => ({ ok: true, sourceIdentity: modified[path] ?? 0 }),
    },
    media: { getCueAudioSrc: ({ file }: Cue) => file ?? null },
  } as unknown as Pick<Services, 'bridge' | 'clock' | 'media'>;
  const decode = async (address: string) => {
    decoded.push(address);
    // "3 a" lasts three seconds.
    const samples = new Float32Array(Number(address[0]) * 48_000).fill(2);
    return {
      sampleRate: 48_000,
      numberOfChannels: 1,
      length: samples.length,
      getChannelData: () => samples,
    } as unknown as AudioBuffer;
  };
  const cache = createDecodeCache(services, decode, 3 * SECOND);
  const get = (file: string) => cache.get({ ...cuesOf('a')[0], file } as Cue, 48_000);

  const [first] = await Promise.all([get('1 a'), get('1 a')]);
  assert.deepEqual([first.frameCount, first.buffer[1]], [48_000, 1]);
  for (const file of ['1 b', '1 c', '1 a', '1 d', '1 a', '1 b', '4 e', '1 a']) await get(file);
  modified['1 a'] = 1;
  await get('1 a');
  assert.deepEqual(decoded, ['1 a', '1 b', '1 c', '1 d', '1 b', '4 e', '1 a']);
});
