import { execFile } from 'node:child_process';
import { readlinkSync } from 'node:fs';
import path from 'node:path';

/**
 * Gives the calling thread real-time priority, where the user may have it. Sound plays without it,
 * too.
 */
export function raiseThreadPriority(): void {
  if (process.platform !== 'linux') return;
  const thread = path.basename(readlinkSync('/proc/thread-self'));
  execFile('chrt', ['--rr', '--reset-on-fork', '--pid', '5', thread], (refusal) => {
    if (refusal) console.log('[audio] The mixer gets no real-time priority from this system.');
  });
}
