import { chmod, mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { connect, type Server, type Socket } from 'node:net';
import { join } from 'node:path';

/** Where the starts that share a user-data folder reach each other; nobody else's reach it. */
export interface MeetingPlace {
  /** The names of the others, among them perhaps some that ended without leaving. */
  others(): Promise<string[]>;
  /** Makes this start reachable. */
  enter(server: Server): Promise<void>;
  call(other: string): Socket;
  /** Clears away what a start has left that doesn't answer any more. */
  forget(other: string): Promise<void>;
}

/**
 * A folder that holds the name of each start. It has to be a new one that nobody can guess: what is
 * left of a killed start is never taken for another one, and no stranger can be there first.
 */
export function meetingPlace(
  system: NodeJS.Platform,
  userData: string,
  name: string,
): MeetingPlace {
  const folder = join(userData, 'instance');
  const { listen, call } = system === 'win32' ? pipes(folder) : sockets(folder);
  return {
    async others() {
      const names = await readdir(folder).catch(() => []);
      return names.filter((other) => other !== name && !other.startsWith('.'));
    },
    async enter(server) {
      await mkdir(folder, { recursive: true });
      await chmod(folder, 0o700);
      await listen(server, name);
    },
    call,
    forget: (other) => rm(join(folder, other), { force: true }),
  };
}

/** How a start is reached. Its name stands in the folder only once it can be, or it looks left. */
interface Road {
  listen(server: Server, name: string): Promise<void>;
  call(name: string): Socket;
}

/** Windows keeps all pipes in one place of its own, so the folder holds an empty file for each. */
function pipes(folder: string): Road {
  const addressOf = (name: string) => `\\\\.\\pipe\\tavolen-${name}`;
  return {
    async listen(server, name) {
      await listening(server.listen({ path: addressOf(name) }));
      await writeFile(join(folder, name), '');
    },
    call: (name) => connect({ path: addressOf(name) }),
  };
}

function sockets(folder: string): Road {
  return {
    async listen(server, name) {
      await listening(within(folder, () => server.listen({ path: `./.${name}` })));
      await rename(join(folder, `.${name}`), join(folder, name));
    },
    call: (name) => within(folder, () => connect({ path: `./${name}` })),
  };
}

function listening(server: Server): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.once('listening', () => {
      server.off('error', reject);
      resolve();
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
