import { constants } from 'node:os';
import path from 'node:path';
import { createInterface } from 'node:readline';
import { startChild } from './child';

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

export function startProgram(args: string[], environment: NodeJS.ProcessEnv): Start {
  const program = startChild(process.execPath, [MAIN, ...args], {
    env: environment,
    stdio: ['ignore', 'pipe', 'pipe'],
  });

  const log: string[] = [];
  for (const stream of [program.stdout, program.stderr]) {
    if (stream) createInterface(stream).on('line', (line) => log.push(line));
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
