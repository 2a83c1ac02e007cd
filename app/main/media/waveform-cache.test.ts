/*
 * Follows one cached waveform through its life in a temporary folder: miss, write, hit, changed
 * media file, damaged entry and clearing. The steps build on each other, so their order matters.
 */
import assert from 'node:assert/strict';
import { utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import test from 'node:test';
import { temporaryFolder } from '../../../test/support/temporary-folder';
import { createWaveformCache } from './waveform-cache';

test('a waveform is kept as long as its media file stays as it is', async () => {
  const folder = temporaryFolder();
  const cache = createWaveformCache(folder, () => new Date());
  const file = path.join(folder, 'bell.wav');
  const analysis = { version: 4, levels: { 256: [0.5] } };
  writeFileSync(file, 'sound');
  const miss = await cache.read(file);
  assert.ok(miss.ok && !miss.hit);
  const { sourceIdentity } = miss;

  // The spaces are trimmed before the path is hashed, so the read below finds this entry under the
  // plain path.
  const written = await cache.write(` ${file} `, analysis, sourceIdentity);
  assert.ok(written.ok, JSON.stringify(written));
  assert.deepEqual(await cache.read(file), { ok: true, hit: true, analysis, sourceIdentity });
  assert.deepEqual(await cache.read(file, sourceIdentity), { ok: true, hit: true, sourceIdentity });

  // The size stays the same, so the time of change alone has to give the file away.
  utimesSync(file, 1, 1);
  const changed = await cache.read(file, sourceIdentity);
  assert.equal(changed.ok && changed.hit, false);
  const late = await cache.write(file, analysis, sourceIdentity);
  assert.equal(!late.ok && late.code, 'SOURCE_CHANGED');
  // Half a JSON text fails in parsing, before version or identity are compared. That is a failure
  // and not a miss.
  writeFileSync(written.path, '{"v":4');
  const broken = await cache.read(file);
  assert.equal(!broken.ok && broken.code, 'CACHE_READ_FAILED');
  const gone = await cache.write(path.join(folder, 'gone.wav'), analysis, sourceIdentity);
  assert.equal(!gone.ok && gone.code, 'CACHE_WRITE_FAILED');

  // The damaged entry is still a file in the cache and counts. The refused writes have added none.
  assert.equal(await cache.clear(), 1);
  const cleared = await cache.read(file);
  assert.equal(cleared.ok && cleared.hit, false);
});
