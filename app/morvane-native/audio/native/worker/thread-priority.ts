import { execFile } from 'node:child_process';
import { readlinkSync } from 'node:fs';
import path from 'node:path';

/** Lets the calling thread go before other work, where the user may. It works without that, too. */
export function raiseThreadPriority(): void {
  if (process.platform !== 'linux') return;
  const thread = path.basename(readlinkSync('/proc/thread-self'));
  execFile('chrt', ['--rr', '--reset-on-fork', '--pid', '5', thread], (refusal) => {
    if (refusal) console.log('[audio] The mixer gets no real-time priority from this system.');
  });
}
