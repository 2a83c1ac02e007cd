/*
 * Times the start of Tavolen up to the load event of its start window and divides it by the time
 * the browser alone needs to load an empty page. Both sides are left undisturbed before a driver
 * connects, and then ask the page itself when it had loaded, so the late connection doesn't count.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { findBrowsers } from '../../app/platform/chromium';
import { startTavolen } from '../support/app';
import { linkToBrowser } from '../support/browser-link';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';
import { showFigure } from './figures';

/** Tests drive the pages, but a driver that connects during the start slows it. */
const UNDISTURBED_MS = 2000;

const userData = temporaryFolder();
const profile = temporaryFolder();
const emptyPage = path.join(temporaryFolder(), 'empty.html');
writeFileSync(emptyPage, '<!doctype html>');

await showFigure({
  name: 'Start to the loaded start window, beside the browser alone',
  atMost: 2,
  runs: 5,
  measure: async () => (await startOfTavolen()) / (await startOfBrowser()),
});

async function startOfTavolen(): Promise<number> {
  const begin = Date.now();
  const app = await startTavolen({ userData });
  await wait(UNDISTURBED_MS);
  const loaded = await loadedAt(await app.page('start'));
  await app.close();
  return loaded - begin;
}

async function startOfBrowser(): Promise<number> {
  const [program = ''] = findBrowsers();
  // With port 0 the browser picks a free port and writes it into DevToolsActivePort in its
  // profile.
  const args = ['--headless=new', `--user-data-dir=${profile}`, '--remote-debugging-port=0'];
  // Chromium refuses to run as root with its sandbox on.
  if (process.getuid?.() === 0) args.push('--no-sandbox');
  const begin = Date.now();
  const browser = spawn(program, [...args, emptyPage], { stdio: 'ignore' });
  await wait(UNDISTURBED_MS);
  const link = linkToBrowser(path.join(profile, 'DevToolsActivePort'));
  const page = await until('the empty page', async () => (await link.pages())[0]);
  const loaded = await loadedAt(page);
  await link.end();
  browser.kill();
  // The next run uses the same profile, so this browser must have left it first.
  await once(browser, 'exit');
  return loaded - begin;
}

/** When the page had loaded, by the time of day. */
function loadedAt(page: Page): Promise<number> {
  return page.evaluate(() => {
    const [load] = performance.getEntriesByType('navigation');
    // `loadEventEnd` counts from `timeOrigin`; their sum is comparable with `Date.now()` in this
    // process.
    return performance.timeOrigin + (load as PerformanceNavigationTiming).loadEventEnd;
  });
}
