import assert from 'node:assert/strict';
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import test from 'node:test';
import { makeMedia } from '../../../../../test/support/media';
import { shellScripts } from '../../../../../test/support/systems';
import { temporaryFolder } from '../../../../../test/support/temporary-folder';
import { DecodeQueue } from './decode-queue';
import { MEMORY_LIMIT, PcmMemory } from './memory';

/** The first half second of a file, or why there is none. */
function decodeFile(file: string, ffmpeg: string, memory: PcmMemory) {
  const sound = {
    file,
    identity: file,
    fileNumber: '1',
    sampleRate: 48_000,
    channels: 2,
    from: 0,
    to: 24_000,
  };
  return new Promise<Float32Array | string>((resolve) => {
    const queue = new DecodeQueue(ffmpeg, memory, (_id, now) => {
      if (now.state === 'failed') resolve(now.error);
      if (now.state === 'ready') resolve(now.pcm);
    });
    queue.add(1, sound);
  });
}

async function decode(ffmpeg: string, memory: PcmMemory): Promise<string> {
  const file = await makeMedia({ type: 'wav', seconds: 1, sound: [1000] });
  const decoded = await decodeFile(file, ffmpeg, memory);
  return typeof decoded === 'string' ? decoded : 'ready';
}

test('what would pass the memory limit fails, and takes nothing', async () => {
  const size = 24_000 * 2 * Float32Array.BYTES_PER_ELEMENT;
  const memory = new PcmMemory();
  memory.held = MEMORY_LIMIT - size;
  assert.equal(await decode('ffmpeg', memory), 'ready');
  assert.equal(memory.held, MEMORY_LIMIT);

  memory.held = MEMORY_LIMIT - size + 1;
  assert.match(await decode('ffmpeg', memory), /PREPARATION_MEMORY_LIMIT/);
  assert.equal(memory.held, MEMORY_LIMIT - size + 1);
});

test('a sound whose decoder is killed halfway is decoded anew, once', shellScripts, async () => {
  const folder = temporaryFolder();
  for (const [deaths, outcome] of [
    [1, 'ready'],
    [2, /ended unexpectedly/],
  ] as const) {
    const program = path.join(folder, `dies-${deaths}-times`);
    const died = `${program}.log`;
    const script = `#!/bin/sh
if [ "$(cat ${died} 2>/dev/null | wc -l)" -lt ${deaths} ]; then
  echo died >> ${died}
  ffmpeg "$@" | head -c 50000
  kill -9 $$
fi
exec ffmpeg "$@"`;
    writeFileSync(program, script, { mode: 0o755 });
    const memory = new PcmMemory();
    assert.match(await decode(program, memory), new RegExp(outcome));
    assert.equal(memory.held, deaths === 1 ? 24_000 * 2 * Float32Array.BYTES_PER_ELEMENT : 0);
  }
});

test('a missing decoder is named', async () => {
  const program = path.join(temporaryFolder(), 'ffmpeg');
  assert.match(await decode(program, new PcmMemory()), /without the program ffmpeg/);
});

test('what is no number in a file is silence: it would spoil all that plays beside it', async () => {
  const steady = { type: 'wav', seconds: 0.1, sound: ['steady'] } as const;
  const bytes = readFileSync(await makeMedia({ ...steady, encoding: ['-c:a', 'pcm_f32le'] }));
  const last = [Number.NaN, Number.POSITIVE_INFINITY, 0.25];
  for (const [i, sample] of last.entries()) bytes.writeFloatLE(sample, bytes.length - 4 * (3 - i));
  const file = path.join(temporaryFolder(), 'broken.wav');
  writeFileSync(file, bytes);
  const decoded = await decodeFile(file, 'ffmpeg', new PcmMemory());
  assert.deepEqual([...decoded.slice(-8)], [0.5, 0.5, 0, 0, 0, 0, 0.25, 0.25]);
});
