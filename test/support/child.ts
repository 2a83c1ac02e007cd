import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process';

/** None outlives the test file, also when that is ended before its tests are. */
const running = new Set<ChildProcess>();
process.on('exit', () => {
  for (const child of running) child.kill('SIGKILL');
});
// The runner ends a file that takes too long with this signal, which would skip the above.
process.once('SIGTERM', () => process.exit(143));

export function startChild(name: string, args: string[], options: SpawnOptions): ChildProcess {
  const child = spawn(name, args, options);
  running.add(child);
  child.once('exit', () => running.delete(child));
  return child;
}
