import { constants } from 'node:fs';
import { Socket } from 'node:net';
import { Readable } from 'node:stream';
import type { StartProgram } from './running-program';

const LOCAL = 1;
/** A stream of bytes that no other program inherits. */
const PRIVATE_STREAM = 0o2000001;
const SIGNALS_AS_USUAL = 0x4 | 0x8;
/** Larger than each record of the C library that is only handed back to it. */
const newRecord = () => Buffer.alloc(512);

/** Of the C library, under its own names. */
interface Calls {
  socketpair(domain: number, type: number, protocol: number, ends: number[]): number;
  close(end: number): number;
  sigfillset(signals: Buffer): number;
  posix_spawn_file_actions_init(files: Buffer): number;
  posix_spawn_file_actions_addopen(
    files: Buffer,
    end: number,
    path: string,
    flags: number,
    mode: number,
  ): number;
  posix_spawn_file_actions_adddup2(files: Buffer, from: number, to: number): number;
  posix_spawn_file_actions_destroy(files: Buffer): number;
  posix_spawnattr_init(how: Buffer): number;
  posix_spawnattr_setflags(how: Buffer, flags: number): number;
  posix_spawnattr_setsigdefault(how: Buffer, signals: Buffer): number;
  posix_spawnattr_destroy(how: Buffer): number;
  posix_spawnp(
    processId: number[],
    program: string,
    files: Buffer,
    how: Buffer,
    args: readonly (string | null)[],
    environment: readonly (string | null)[],
  ): number;
  /** Waits in another thread. */
  waitpid(processId: number, status: number[], flags: number): Promise<void>;
}

async function loadCalls(): Promise<Calls> {
  const { default: koffi } = await import('koffi');
  const library = koffi.load('libc.so.6');
  const call = (declaration: string) => library.func(declaration);
  const waitpid = call('int waitpid(int, _Out_ int *, int)');
  return {
    socketpair: call('int socketpair(int, int, int, _Out_ int *)'),
    close: call('int close(int)'),
    sigfillset: call('int sigfillset(void *)'),
    posix_spawn_file_actions_init: call('int posix_spawn_file_actions_init(void *)'),
    posix_spawn_file_actions_addopen: call(
      'int posix_spawn_file_actions_addopen(void *, int, const char *, int, uint)',
    ),
    posix_spawn_file_actions_adddup2: call(
      'int posix_spawn_file_actions_adddup2(void *, int, int)',
    ),
    posix_spawn_file_actions_destroy: call('int posix_spawn_file_actions_destroy(void *)'),
    posix_spawnattr_init: call('int posix_spawnattr_init(void *)'),
    posix_spawnattr_setflags: call('int posix_spawnattr_setflags(void *, short)'),
    posix_spawnattr_setsigdefault: call('int posix_spawnattr_setsigdefault(void *, void *)'),
    posix_spawnattr_destroy: call('int posix_spawnattr_destroy(void *)'),
    posix_spawnp: call(
      'int posix_spawnp(_Out_ int *, const char *, void *, void *, const char **, const char **)',
    ),
    waitpid: (...args) => new Promise((resolve) => waitpid.async(...args, () => resolve())),
  };
}

/**
 * Returns how the C library of Linux starts programs; rejects where there is no such library. Node
 * would first copy the map of this process's memory: the mixer stands still meanwhile, for 10 to
 * 50 ms, and a few decoders that start together would be heard as a gap.
 */
export async function loadLinuxStart(): Promise<StartProgram> {
  const libc = await loadCalls();

  /** `theirs` is missing while too many files are open. */
  function openStream(): { ours: Readable; theirs?: number } {
    const ends = [0, 0];
    const isOpen = libc.socketpair(LOCAL, PRIVATE_STREAM, 0, ends) === 0;
    if (!isOpen) return { ours: Readable.from([]) };
    const [fd, theirs] = ends;
    return { ours: new Socket({ fd, readable: true, writable: false }), theirs };
  }

  /** Answers the process's id, or none when the program can't be started. */
  function spawn(program: string, args: readonly string[], stdout?: number, stderr?: number) {
    if (stdout === undefined || stderr === undefined) return undefined;
    const [files, how, signals] = [newRecord(), newRecord(), newRecord()];
    libc.posix_spawn_file_actions_init(files);
    libc.posix_spawn_file_actions_addopen(files, 0, '/dev/null', constants.O_RDONLY, 0);
    libc.posix_spawn_file_actions_adddup2(files, stdout, 1);
    libc.posix_spawn_file_actions_adddup2(files, stderr, 2);
    libc.posix_spawnattr_init(how);
    libc.sigfillset(signals);
    libc.posix_spawnattr_setsigdefault(how, signals);
    libc.posix_spawnattr_setflags(how, SIGNALS_AS_USUAL);
    const environment = Object.entries(process.env).map(([name, value]) => `${name}=${value}`);
    const processId = [0];
    const given = [program, ...args, null];
    const failure = libc.posix_spawnp(processId, program, files, how, given, [
      ...environment,
      null,
    ]);
    libc.posix_spawn_file_actions_destroy(files);
    libc.posix_spawnattr_destroy(how);
    return failure === 0 ? processId[0] : undefined;
  }

  return (program, args) => {
    const [stdout, stderr] = [openStream(), openStream()];
    const processId = spawn(program, args, stdout.theirs, stderr.theirs);
    for (const { theirs } of [stdout, stderr]) if (theirs !== undefined) libc.close(theirs);
    const closed = [stdout, stderr].map(
      ({ ours }) => new Promise((resolve) => ours.once('close', resolve)),
    );
    let isOver = false;

    async function end(): Promise<number | null> {
      if (processId === undefined) throw new Error(`${program} can't be started.`);
      await Promise.all(closed);
      const status = [0];
      await libc.waitpid(processId, status, 0);
      isOver = true;
      const [told = 0] = status;
      const wasKilled = (told & 0x7f) !== 0;
      return wasKilled ? null : told >> 8;
    }

    return {
      processId,
      stdout: stdout.ours,
      stderr: stderr.ours,
      ended: end(),
      kill() {
        if (processId === undefined || isOver) return;
        try {
          process.kill(processId, 'SIGKILL');
        } catch {
          // It has just ended by itself.
        }
      },
    };
  };
}
