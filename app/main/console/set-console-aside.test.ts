/*
 * Runs a small program in a terminal made by `script`, stops that terminal while 5000 lines are
 * printed, and checks that all of them appear once it goes on.
 */
import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { terminals } from '../../../test/support/systems';
import { temporaryFolder } from '../../../test/support/temporary-folder';

test('a terminal that stands still holds nobody up, and shows everything later', terminals, () => {
  const module = path.join(import.meta.dirname, 'set-console-aside.ts');
  const program = path.join(temporaryFolder(), 'program.cjs');
  writeFileSync(
    program,
    `const { setConsoleAside } = require(${JSON.stringify(module)});
     setConsoleAside(${JSON.stringify(path.resolve('build/app'))});
     const terminal = process.ppid;
     process.kill(terminal, 'SIGSTOP');
     for (let line = 1; line <= 5000; line += 1) console.log('This is line', line);
     process.kill(terminal, 'SIGCONT');
     console.error('The end.');
     process.exit(7);`,
  );
  // With `exec` no shell stays in between, so the program's parent is `script` itself, which it
  // stops.
  const command = `exec '${process.execPath}' --require tsx/cjs '${program}'`;
  // `-e` hands on the program's exit status. A program that hangs is killed after 30 s, and the
  // status is then not 7.
  const { status, stdout } = spawnSync('script', ['-qec', command, '/dev/null'], {
    encoding: 'utf8',
    timeout: 30_000,
    killSignal: 'SIGKILL',
  });
  assert.equal(status, 7);
  const lines = stdout.trimEnd().split('\r\n');
  assert.deepEqual([lines.length, lines.at(-1)], [5001, 'The end.']);
});
