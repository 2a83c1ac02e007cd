/*
 * Asks a real worker process for looks, reads and saves, and freezes it to play a drive that is
 * gone. Work goes out first, then the mocked clock is moved past the time limit, so that no test
 * sits through it. The mark in the environment is what leads `stopWorker` to the right process.
 */
import assert from 'node:assert/strict';
import { readdirSync } from 'node:fs';
import path from 'node:path';
import test from 'node:test';
import { setImmediate } from 'node:timers/promises';
import { markedEnvironment, processesOf } from '../../../test/support/processes';
import { processFolder } from '../../../test/support/systems';
import { temporaryFolder } from '../../../test/support/temporary-folder';
import { lookAt, lookAtFile } from './look-at';
import { readTextFile, writeTextFile } from './text-files';

/** By this the processes that work with files are found. */
const mark = temporaryFolder();
// Has to come before the first work: `startNodeProgram` copies `process.env` when it spawns.
Object.assign(process.env, markedEnvironment(mark));

/** As if all that it works at lay on a drive that is gone. */
function stopWorker(): void {
  const [worker] = processesOf(mark);
  // SIGSTOP freezes the process without ending it, so that its work meets silence and not a closed
  // channel.
  process.kill(worker?.id ?? assert.fail('Nobody works with files.'), 'SIGSTOP');
}

test('a save that is given up leaves no half file', processFolder, async (t) => {
  const folder = temporaryFolder();
  const isHalfThere = () => readdirSync(folder).length > 0;
  t.mock.timers.enable({ apis: ['setTimeout'] });
  let refusal = '';
  // 500 MB, far more than the 8 MiB between two flushes: the save is to be stopped midway.
  const pieces = Array<string>(500).fill('x'.repeat(1e6));
  writeTextFile(path.join(folder, 'Gala.tavl'), pieces).catch(({ message }) => {
    refusal = message;
  });
  // Only `setTimeout` is mocked, so `setImmediate` still lets real work go on.
  while (!isHalfThere()) await setImmediate();
  stopWorker();
  // Its last signs may still be on their way.
  for (; !refusal; await setImmediate()) t.mock.timers.tick(20_000);
  assert.match(refusal, /does not answer/);
  while (isHalfThere()) await setImmediate();
});

test('a drive that does not answer holds up no other one', processFolder, async (t) => {
  const folder = temporaryFolder();
  const show = path.join(folder, 'Gala.tavl');
  const [here, gone] = await lookAt([folder, path.join(folder, 'gone')]);
  assert.ok(typeof here === 'object' && here.isFolder);
  assert.equal(gone, 'missing');

  stopWorker();
  // The end of another process keeps none awake.
  const awake = setInterval(() => {}, 1000);
  t.after(() => clearInterval(awake));
  t.mock.timers.enable({ apis: ['setTimeout'] });
  assert.deepEqual(await lookAt([folder]), ['unknown']);
  // `f.*` fits both "file", which the read names, and "folder", which the save names.
  const refusals = [readTextFile(show), writeTextFile(show, ['["old"]'])].map((work) =>
    assert.rejects(work, /^Error: The drive of this f.* does not answer: /),
  );
  t.mock.timers.tick(20_000);
  await Promise.all(refusals);
  // Nothing here wakes the stopped process, so another one has to do this.
  await writeTextFile(show, ['["n', 'ew"]']);
  assert.equal(await readTextFile(show), '["new"]');

  stopWorker();
  const looks = Array.from({ length: 128 }, () => lookAtFile(folder));
  // Has to come through before the tick, while 128 looks are still without an answer.
  assert.equal(await readTextFile(show), '["new"]');
  t.mock.timers.tick(20_000);
  await Promise.all(looks);
});
