import { createHash } from 'node:crypto';
import { chmod, mkdir, readdir, rename, rm } from 'node:fs/promises';
import { connect, type Server, type Socket } from 'node:net';
import { join } from 'node:path';

/** Where the starts that share a user-data folder reach each other; nobody else's reach it. */
export interface MeetingPlace {
  /** The names of the others, among them perhaps some that ended without leaving. */
  others(): Promise<string[]>;
  /** Makes this start reachable. False when there is room for one alone, and another one has it. */
  enter(server: Server): Promise<boolean>;
  call(other: string): Socket;
  /** Clears away what a start has left that doesn't answer any more. */
  forget(other: string): Promise<void>;
}

export function meetingPlace(
  system: NodeJS.Platform,
  userData: string,
  name: string,
): MeetingPlace {
  return system === 'win32'
    ? pipeFor(pipeName(userData))
    : folderOfSockets(join(userData, 'instance'), name);
}

/** Letter case doesn't distinguish folders on Windows. */
export function pipeName(userData: string): string {
  const key = createHash('sha256').update(userData.toLowerCase()).digest('hex').slice(0, 32);
  return `\\\\.\\pipe\\tavolen-${key}`;
}

/** One address that only one process can hold, and that is free again the moment it ends. */
export function pipeFor(address: string): MeetingPlace {
  let entered = false;
  return {
    others: async () => (entered ? [] : [address]),
    async enter(server) {
      entered = await listen(() => server.listen({ path: address })).catch((error) => {
        if (error.code === 'EADDRINUSE') return false;
        throw error;
      });
      return entered;
    },
    call: (path) => connect({ path }),
    forget: async () => {},
  };
}

/**
 * A socket file outlives a killed process, and clearing it away to take its name could hit one
 * that has just been made. So each start has a name of its own, which is never used again.
 */
function folderOfSockets(folder: string, name: string): MeetingPlace {
  return {
    async others() {
      const names = await readdir(folder).catch(() => []);
      return names.filter((other) => other !== name && !other.startsWith('.'));
    },
    async enter(server) {
      await mkdir(folder, { recursive: true });
      await chmod(folder, 0o700);
      await listen(() => within(folder, () => server.listen({ path: `./.${name}` })));
      // Only now, since a socket that doesn't listen yet looks like one that was left.
      await rename(join(folder, `.${name}`), join(folder, name));
      return true;
    },
    call: (other) => within(folder, () => connect({ path: `./${other}` })),
    forget: (other) => rm(join(folder, other), { force: true }),
  };
}

async function listen(start: () => Server): Promise<true> {
  const server = start();
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.once('listening', () => {
      server.off('error', reject);
      resolve(true);
    });
  });
}

/** The path of a socket has room for some hundred characters; a relative one always fits. */
function within<Result>(folder: string, run: () => Result): Result {
  const before = process.cwd();
  process.chdir(folder);
  try {
    return run();
  } finally {
    process.chdir(before);
  }
}
