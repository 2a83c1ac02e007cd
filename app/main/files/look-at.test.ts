import assert from 'node:assert/strict';
import path from 'node:path';
import test from 'node:test';
import { markedEnvironment, processesOf } from '../../../test/support/processes';
import { processFolder } from '../../../test/support/systems';
import { temporaryFolder } from '../../../test/support/temporary-folder';
import { lookAt, lookAtFile } from './look-at';
import { readTextFile, writeTextFile } from './text-files';

test('a drive that does not answer holds up no other one', processFolder, async (t) => {
  const folder = temporaryFolder();
  const show = path.join(folder, 'Gala.tavl');
  Object.assign(process.env, markedEnvironment(folder));
  const [here, gone] = await lookAt([folder, path.join(folder, 'gone')]);
  assert.ok(typeof here === 'object' && here.isFolder);
  assert.equal(gone, 'missing');

  /** As if all that it works at lay on a drive that is gone. */
  const stop = () => {
    const [worker] = processesOf(folder);
    process.kill(worker?.id ?? assert.fail('Nobody looks.'), 'SIGSTOP');
  };
  stop();
  // The end of another process keeps none awake.
  const awake = setInterval(() => {}, 1000);
  t.after(() => clearInterval(awake));
  t.mock.timers.enable({ apis: ['setTimeout'] });
  assert.deepEqual(await lookAt([folder]), ['unknown']);
  const refusals = [readTextFile(show), writeTextFile(show, ['["old"]'])].map((work) =>
    assert.rejects(work, /^Error: The drive of this f.* does not answer: /),
  );
  t.mock.timers.tick(20_000);
  await Promise.all(refusals);
  await writeTextFile(show, ['["n', 'ew"]']);
  assert.equal(await readTextFile(show), '["new"]');

  stop();
  const looks = Array.from({ length: 128 }, () => lookAtFile(folder));
  assert.equal(await readTextFile(show), '["new"]');
  t.mock.timers.tick(20_000);
  await Promise.all(looks);
});
