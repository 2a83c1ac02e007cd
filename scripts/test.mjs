// Checks the code and runs the tests, after setting up what they need: all of them, or those whose
// path has one of the words that are named.
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { availableParallelism, tmpdir } from 'node:os';
import path from 'node:path';
import { check, runNode } from './check.mjs';
import { findNamed } from './find-named.mjs';
import { installPackages } from './packages.mjs';
import { findPrograms } from './programs.mjs';

process.chdir(path.dirname(import.meta.dirname));

async function findTests() {
  const files = await Promise.all(
    ['app', 'test'].map(async (folder) => {
      const names = await readdir(folder, { recursive: true });
      return names
        .filter((name) => name.endsWith('.test.ts'))
        .map((name) => `${folder}/${name}`.replaceAll(path.sep, '/'));
    }),
  );
  return files.flat();
}

const tests = findNamed(await findTests(), process.argv.slice(2), (file, word) =>
  file.includes(word),
);

await installPackages();
const [isClean] = await Promise.all([
  check(),
  findPrograms(
    'pulseaudio',
    'pulseaudio-utils',
    'unzip',
    'xvfb',
    'xdotool',
    'openbox',
    'osc',
    'iproute2',
  ),
]);

// What tests leave behind, also those that were killed, goes with the run.
const temporary = await mkdtemp(path.join(tmpdir(), 'tavolen-'));
for (const name of ['TMPDIR', 'TEMP', 'TMP']) process.env[name] = temporary;
const runner = [
  '--import=tsx',
  '--test',
  // Few test files at a time: each may run a whole application, whose sound has to be in time.
  `--test-concurrency=${Math.max(1, Math.floor(availableParallelism() / 4))}`,
  // The limit for a whole test file. On a slow machine the longest takes minutes, and only a fault
  // takes longer.
  '--test-timeout=400000',
  '--test-reporter=./scripts/test-reporter.mjs',
];
const { ok } = await runNode([...runner, ...tests], 'inherit');
await rm(temporary, { recursive: true, force: true, maxRetries: 5 });
process.exitCode = isClean && ok ? 0 : 1;
