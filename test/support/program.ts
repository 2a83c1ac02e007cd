import { type ChildProcess, spawn } from 'node:child_process';
import { constants } from 'node:os';
import path from 'node:path';
import { createInterface } from 'node:readline';

const MAIN = path.resolve(import.meta.dirname, '../../build/app/main/main.js');

/** One start of the program, which may become the application or hand over to a running one. */
export interface Start {
  /** The lines that it has written so far. */
  readonly log: string[];
  /** The exit code; 128 and the signal's number when a signal ended it. */
  readonly exited: Promise<number>;
  hasEnded(): boolean;
  quit(): void;
}

/** None outlives the test file, also when that is ended before its tests are. */
const running = new Set<ChildProcess>();
process.on('exit', () => {
  for (const program of running) program.kill('SIGKILL');
});
// The runner ends a file that takes too long with this signal, which would skip the above.
process.once('SIGTERM', () => process.exit(143));

export function startProgram(args: string[], environment: NodeJS.ProcessEnv): Start {
  const program = spawn(process.execPath, [MAIN, ...args], {
    env: environment,
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  running.add(program);
  program.once('exit', () => running.delete(program));

  const log: string[] = [];
  for (const stream of [program.stdout, program.stderr]) {
    createInterface(stream).on('line', (line) => log.push(line));
  }
  return {
    log,
    exited: new Promise((resolve) => {
      program.once('close', (code, signal) =>
        resolve(code ?? 128 + constants.signals[signal ?? 'SIGKILL']),
      );
    }),
    hasEnded: () => program.exitCode !== null || program.signalCode !== null,
    quit: () => program.kill('SIGTERM'),
  };
}
