import { execFile } from 'node:child_process';
import type { DebuggingPipe, Session } from './debugging-pipe';

/** Where sound passes beside the page's own process: from the socket, and to the device. */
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
  const pageProcess = await processOf(page);
  const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
  for (const { id, type } of processInfo) {
    const isThePage = type === 'renderer' && id === pageProcess;
    if (!isThePage && !ON_THE_ROAD.includes(type)) continue;
    execFile('chrt', ['--all-tasks', '--rr', '--pid', PRIORITY, String(id)], (refusal) => {
      if (refusal) console.log(`[audio] ${type} gets no real-time priority from this system.`);
    });
  }
}

/** The browser tells it only in passing: the ids of a page's requests begin with it. */
async function processOf(page: Session): Promise<number> {
  let request = '';
  const stopListening = page.on('Network.requestWillBeSent', ({ requestId }) => {
    request = requestId;
  });
  await page.send('Network.enable');
  await page.send('Runtime.evaluate', { expression: 'fetch(location.href)', awaitPromise: true });
  await page.send('Network.disable');
  stopListening();
  return Number.parseInt(request, 10);
}
