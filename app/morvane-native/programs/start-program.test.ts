import assert from 'node:assert/strict';
import { test } from 'node:test';
import { loadLinuxStart } from './linux-start';
import { startByNode } from './start-program';

test('a program tells how it ended, and all that it wrote before', async () => {
  const starts =
    process.platform === 'linux' ? [startByNode, await loadLinuxStart()] : [startByNode];
  for (const start of starts) {
    const run = async (program: string, code: string, isKilled = false) => {
      const { stdout, stderr, ended, kill } = start(program, ['-e', code]);
      let written = '';
      for (const output of [stdout, stderr]) {
        output.on('data', (piece) => {
          written += piece;
          if (isKilled) kill();
        });
      }
      const how = await ended.catch(() => 'not started');
      return [how, written.length];
    };
    const megabyte = 'process.stdout.write("s".repeat(1e6))';
    assert.deepEqual(await run(process.execPath, `${megabyte}; process.exitCode = 7`), [7, 1e6]);
    assert.deepEqual(
      await run(process.execPath, 'console.error(process.env.PATH.length > 0)'),
      [0, 5],
    );
    const [how] = await run(process.execPath, 'setInterval(() => console.log("on"), 1)', true);
    assert.equal(how, null);
    assert.deepEqual(await run('no-such-program', ''), ['not started', 0]);
  }
});
