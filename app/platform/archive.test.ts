import assert from 'node:assert/strict';
import { readdirSync, writeFileSync } from 'node:fs';
import files from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import path from 'node:path';
import { buffer } from 'node:stream/consumers';
import { test } from 'node:test';
import { temporaryFolder } from '../../test/support/temporary-folder';
import { packArchive, unpackArchive } from './archive';

test('an archive that would leave less than 200 MB free is refused at once', async (t) => {
  const folder = temporaryFolder();
  const archive = path.join(folder, 'silence.zip');
  const silence = { name: 'silence', compress: true, content: () => [Buffer.alloc(5_000_000)] };
  writeFileSync(archive, await buffer(packArchive([silence], new Date())));

  let freeMegabytes = 204;
  t.mock.method(files, 'statfs', async () => ({ bavail: freeMegabytes, bsize: 1_000_000 }));
  syncBuiltinESMExports();
  t.after(() => {
    t.mock.restoreAll();
    syncBuiltinESMExports();
  });
  const unpacked = path.join(folder, 'unpacked');
  await assert.rejects(unpackArchive(archive, unpacked), /not enough room/);
  assert.deepEqual(readdirSync(unpacked), []);
  freeMegabytes += 1;
  assert.deepEqual(await unpackArchive(archive, unpacked), ['silence']);
});
