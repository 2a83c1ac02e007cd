import type { Readable } from 'node:stream';

/** A program that runs beside the application, and what it writes. */
export interface RunningProgram {
  /** Missing when it couldn't be started. */
  readonly processId: number | undefined;
  readonly stdout: Readable;
  readonly stderr: Readable;
  /**
   * Its exit code, once all that it wrote was read; null when it was killed or has crashed. Rejects
   * when it can't be started.
   */
  readonly ended: Promise<number | null>;
  kill(): void;
}

export type StartProgram = (program: string, args: readonly string[]) => RunningProgram;
