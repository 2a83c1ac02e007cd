import { execFile } from 'node:child_process';
import type { DebuggingPipe, Session } from './debugging-pipe';

/** The browser's processes that sound passes through: from the socket, and to the device. */
const ON_THE_ROAD = ['network.mojom.NetworkService', 'audio.mojom.AudioService'];
/** That of the sound server's own thread, and below those in which the browser computes sound. */
const PRIORITY = '5';

/**
 * Lets them go before other work, where the user may. On Windows and macOS the browser sees to its
 * sound itself. On Linux they wait for a core like any other, and the device runs dry meanwhile.
 */
export async function raiseSoundPriority(browser: DebuggingPipe, page: Session): Promise<void> {
  if (process.platform !== 'linux') return;
  // The process for the devices is started for the first page that asks for them.
  await page.send('Runtime.evaluate', {
    expression: 'navigator.mediaDevices.enumerateDevices()',
    awaitPromise: true,
  });
  const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
  for (const { id, type } of processInfo) {
    if (!ON_THE_ROAD.includes(type)) continue;
    execFile('chrt', ['--all-tasks', '--rr', '--pid', PRIORITY, String(id)], (refusal) => {
      if (refusal) console.log(`[audio] ${type} gets no real-time priority from this system.`);
    });
  }
}
