import assert from 'node:assert/strict';
import path from 'node:path';
import test from 'node:test';
import { markedEnvironment, processesOf } from '../../../test/support/processes';
import { processFolder } from '../../../test/support/systems';
import { temporaryFolder } from '../../../test/support/temporary-folder';
import { insistOnAnswer, lookAt, lookAtFile } from './look-at';

test(
  'a drive that does not answer keeps nobody from looking at others',
  processFolder,
  async (t) => {
    const folder = temporaryFolder();
    Object.assign(process.env, markedEnvironment(folder));
    const [here, gone] = await lookAt([folder, path.join(folder, 'gone')]);
    assert.ok(typeof here === 'object' && here.isFolder);
    assert.equal(gone, 'missing');

    const stopLooking = () => {
      const [looker] = processesOf(folder);
      process.kill(looker?.id ?? assert.fail('Nobody looks.'), 'SIGSTOP');
    };
    stopLooking();
    t.mock.timers.enable({ apis: ['setTimeout'] });
    assert.deepEqual(await lookAt([folder]), ['unknown']);
    const refused = assert.rejects(insistOnAnswer(folder), /does not answer/);
    t.mock.timers.tick(20_000);
    await refused;
    assert.deepEqual(await lookAt([folder]), [here]);

    stopLooking();
    const looks = Array.from({ length: 128 }, () => lookAtFile(folder));
    await insistOnAnswer(folder);
    t.mock.timers.tick(20_000);
    await Promise.all(looks);
  },
);
