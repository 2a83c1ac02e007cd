import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { makeMedia } from '../support/media';
import { startSoundDevice } from '../support/sound-device';
import { startWithShow, withoutStopQuestion } from '../support/steps';
import { showFigure } from './figures';
import { createStopwatch, isSound } from './time-to-sound';

/** How long the settings window takes to open, and whether a running show feels it. */

/** After this the next cue is prepared, and a window is drawn. */
const SETTLED_MS = 1500;

const file = await makeMedia({ type: 'wav', seconds: 5, sound: ['steady', 'steady'] });
const device = await startSoundDevice();
const recording = await device.record();
const timeUntil = createStopwatch(recording);
const [app, workspace] = await startWithShow(
  { cues: [{ type: 'Audio', name: 'Rain', file, durationSeconds: 5, stopFadeEnabled: false }] },
  { environment: device.environment, userData: withoutStopQuestion() },
);
let isEmpty = false;
await workspace.context().route('**/settings.html', (route) => {
  const body = '<!doctype html>';
  return isEmpty ? route.fulfill({ body, contentType: 'text/html' }) : route.continue();
});

const now = () => performance.timeOrigin + performance.now();

async function openSettings(): Promise<Page> {
  await workspace.evaluate(() => PageBridge.openSettings());
  return app.page('settings');
}

async function close(page: Page): Promise<void> {
  const gone = page.waitForEvent('close');
  page.close({ runBeforeUnload: true }).catch(() => {});
  await gone;
}

/** Milliseconds until the first settings page is drawn. */
async function timeOfSettings(): Promise<number> {
  const begin = now();
  const page = await openSettings();
  await wait(SETTLED_MS);
  const drawnAt = await page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        // The last of them is the largest text, which stands in the page and not around it.
        new PerformanceObserver((list) => {
          resolve(performance.timeOrigin + (list.getEntries().at(-1)?.startTime ?? Number.NaN));
        }).observe({ type: 'largest-contentful-paint', buffered: true });
      }),
  );
  await close(page);
  return drawnAt - begin;
}

/** Milliseconds until the same window has loaded an empty page. */
async function timeOfEmptyWindow(): Promise<number> {
  isEmpty = true;
  const begin = now();
  const page = await openSettings();
  await wait(SETTLED_MS);
  isEmpty = false;
  const loadedAt = await page.evaluate(() => {
    const [load] = performance.getEntriesByType('navigation');
    return performance.timeOrigin + (load as PerformanceNavigationTiming).loadEventEnd;
  });
  await close(page);
  return loadedAt - begin;
}

/** Milliseconds from the key to the first sample. */
async function go(): Promise<number> {
  await workspace.locator('.cue-name-text').click();
  await wait(SETTLED_MS);
  const time = await timeUntil(isSound, () => workspace.keyboard.press('Space'));
  await workspace.evaluate(() => document.getElementById('previewStopBtn')?.click());
  await wait(300);
  return time;
}

/** Opens the window, looks at every page and closes it, again and again. */
async function withBusyWindow(measure: () => Promise<number>): Promise<number> {
  let isMeasuring = true;
  const use = async () => {
    while (isMeasuring) {
      const page = await openSettings();
      for (const entry of await page.locator('[data-page]').all()) await entry.click();
      await close(page);
    }
  };
  const [time] = await Promise.all([
    measure().finally(() => {
      isMeasuring = false;
    }),
    use(),
  ]);
  return time;
}

await showFigure({
  name: 'Settings window to its first page, beside an empty window',
  atMost: 2,
  runs: 10,
  measure: async () => (await timeOfSettings()) / (await timeOfEmptyWindow()),
});
await showFigure({
  name: 'GO while the settings window is used, beside GO alone',
  atMost: 1.5,
  runs: 20,
  measure: async () => (await withBusyWindow(go)) / (await go()),
});

await app.close();
await recording.end();
await device.end();
