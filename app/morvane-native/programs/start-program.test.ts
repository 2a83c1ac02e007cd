/*
 * Starts real child processes by Node and, on Linux, through the C library as well, and expects
 * the same answers from both. Output is gathered while the program runs, and its length is read
 * only after `ended` has settled. Windows exit codes are checked as plain numbers, on any system.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { loadLinuxStart } from './linux-start';
import { startByNode, unlessCrashed } from './start-program';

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
    // `true` and a line break make the 5 characters: the environment has arrived, and stderr is
    // read too.
    assert.deepEqual(
      await run(process.execPath, 'console.error(process.env.PATH.length > 0)'),
      [0, 5],
    );
    const [how] = await run(process.execPath, 'setInterval(() => console.log("on"), 1)', true);
    assert.equal(how, null);
    assert.deepEqual(await run('no-such-program', ''), ['not started', 0]);
  }
});

test('on Windows a crash is no exit code, but a negative one is', () => {
  // This is 2^32 - 22, or -22 read as unsigned: above 0xc000ffff, so it is kept.
  const invalidData = 4_294_967_274;
  const codes = [0, 1, invalidData, 0xc000_0005, 0xc000_0374, null];
  assert.deepEqual(codes.map(unlessCrashed), [0, 1, invalidData, null, null, null]);
});
