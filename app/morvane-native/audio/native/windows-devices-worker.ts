/**
 * The thread that looks for the sound devices of Windows. That may take a tenth of a second, for which
 * the mixer's thread can't wait.
 */
import { parentPort } from 'node:worker_threads';
import { beginNativeThread } from '../../native-thread';
import type { Endpoint } from './sinks/output-devices';
import { listEndpoints } from './sinks/wasapi/endpoints';

const LOOK_MS = 1000;
let known = '';

function look(): void {
  const endpoints = findEndpoints();
  const isNew = JSON.stringify(endpoints) !== known;
  known = JSON.stringify(endpoints);
  if (isNew) parentPort?.postMessage(endpoints);
}

/** There are none while the sound service of Windows doesn't run. */
function findEndpoints(): Endpoint[] {
  try {
    return listEndpoints();
  } catch {
    return [];
  }
}

beginNativeThread();
look();
setInterval(look, LOOK_MS);
