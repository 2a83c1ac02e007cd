import { spawn } from 'node:child_process';

/** What stands at a path. `unknown`: its drive didn't answer in time, or doesn't let us look. */
export type Seen = 'missing' | 'unknown' | { isFolder: boolean; modifiedMs: number };

/**
 * What the other process runs. It is a text, since the build puts calls into functions that would
 * be missing there.
 */
const LOOK = `
process.once('message', async (paths) => {
  const { stat } = require('node:fs/promises');
  const seen = paths.map(() => 'unknown');
  const looks = paths.map(async (path, i) => {
    try {
      const found = await stat(path);
      seen[i] = { isFolder: found.isDirectory(), modifiedMs: found.mtimeMs };
    } catch ({ code }) {
      if (code === 'ENOENT' || code === 'ENOTDIR') seen[i] = 'missing';
    }
  });
  await Promise.race([Promise.all(looks), new Promise((late) => setTimeout(late, 1000))]);
  process.send(seen);
});
`;

/**
 * Looks at all paths at once, for a second at most. A process of its own does that: a network drive
 * that is gone can hold a look up for a minute, and only four in one process would stop all its
 * work with files.
 */
export async function lookAt(paths: readonly string[]): Promise<Seen[]> {
  if (paths.length === 0) return [];
  const looker = spawn(process.execPath, ['-e', LOOK], {
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    env: { ...process.env, UV_THREADPOOL_SIZE: String(paths.length) },
    windowsHide: true,
  });
  const seen = await new Promise<Seen[]>((resolve) => {
    const nothing = () => resolve(paths.map(() => 'unknown'));
    looker.once('message', (answer) => resolve(answer as Seen[]));
    looker.on('error', nothing).once('exit', nothing);
    looker.send(paths, () => {});
  });
  looker.kill('SIGKILL');
  looker.unref();
  return seen;
}
