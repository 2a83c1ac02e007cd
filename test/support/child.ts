import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process';

/**
 * The programs that this test file has started. None outlives it, even when it is ended before its
 * tests are.
 */
const running = new Set<ChildProcess>();
process.on('exit', () => {
  for (const child of running) child.kill('SIGKILL');
});
// The test runner ends a file that takes too long with this signal. Without a listener, the
// programs above would run on.
process.once('SIGTERM', () => process.exit(143));

export function startChild(name: string, args: string[], options: SpawnOptions): ChildProcess {
  const child = spawn(name, args, options);
  running.add(child);
  child.once('exit', () => running.delete(child));
  return child;
}
