/*
 * Checks in real processes that threads begun by `startNativeThread` neither crash the exit nor
 * hold it up for long. Each case writes a thread and a program into a temporary folder, runs the
 * program and looks at how it ended.
 */
import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import path from 'node:path';
import { test } from 'node:test';
import { temporaryFolder } from '../../test/support/temporary-folder';

const MODULE = JSON.stringify(path.join(import.meta.dirname, 'native-thread.ts'));
/**
 * Resolved here, since the written thread lies in another folder and might not find the package by
 * its name.
 */
const LIBRARY = JSON.stringify(createRequire(import.meta.url).resolve('koffi'));

/** Starts threads that do this, and ends the process with the code 7 when the first has come so far. */
function endWhile(threads: number, work: string) {
  const folder = temporaryFolder();
  const thread = path.join(folder, 'thread.cjs');
  writeFileSync(
    thread,
    `const comeSoFar = () => require('node:worker_threads').parentPort.postMessage('');
     require(${MODULE}).beginNativeThread();
     const koffi = require(${LIBRARY});
     ${work}`,
  );
  const program = path.join(folder, 'program.cjs');
  writeFileSync(
    program,
    `const { startNativeThread } = require(${MODULE});
     for (let i = 0; i < ${threads}; i += 1) {
       const thread = startNativeThread(${JSON.stringify(thread)}, null);
       thread.once('message', () => process.exit(7));
     }`,
  );
  return spawnSync(process.execPath, ['--require', 'tsx/cjs', program], { encoding: 'utf8' });
}

test('a process ends as it should while threads load a library, and while one hangs in a call', () => {
  // A thread that was broken off there would crash the process.
  const loading = endWhile(8, 'comeSoFar();');
  assert.deepEqual([loading.status, loading.stderr], [7, '']);

  const [library, declaration, longest] =
    process.platform === 'win32'
      ? ['"kernel32.dll"', 'void Sleep(uint32_t)', 60_000]
      : ['null', 'uint32_t sleep(uint32_t)', 60];
  const began = performance.now();
  // The message goes out before the call, as the thread can do nothing else while it sleeps.
  endWhile(1, `comeSoFar(); koffi.load(${library}).func('${declaration}')(${longest});`);
  // The call lasts 60 s, but the exit waits 5 s at most before it kills the process. The rest of
  // the 30 s is room for a slow start.
  assert.ok(performance.now() - began < 30_000);
});
