import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import type { Page } from 'playwright-core';
import { linkToBrowser } from '../../../test/support/browser-link';
import { temporaryFolder } from '../../../test/support/temporary-folder';
import { until } from '../../../test/support/until';
import type { Desktop, DesktopWindow } from '../platform';
import { startChromium } from '.';

test('a page has its desktop before its first script, and keeps what it stores', async (t) => {
  const profile = temporaryFolder();
  for (const runs of ['1', '11']) {
    const { desktop, page } = await openPage(t, {
      profile,
      script: 'early = typeof desktop.pathOf',
    });
    assert.equal(await page.evaluate('early'), 'function');
    // Not in that script: the browser may lose what is stored before the page itself begins.
    const stored = await page.evaluate('localStorage.runs = (localStorage.runs ?? "") + 1');
    assert.equal(stored, runs);
    await desktop.end();
  }
});

test('a page knows where files lie as soon as it hears of them', async (t) => {
  const { page, profile } = await openPage(t, {
    script: `
      paths = [];
      const note = (files) => paths.push(...[...files].map(desktop.pathOf));
      addEventListener('dragover', (event) => event.preventDefault());
      addEventListener('drop', (event) => note(event.dataTransfer.files));`,
  });
  const files = ['Türklingel.wav', 'a b.png'].map((name) => path.join(profile, name));
  for (const file of files) writeFileSync(file, '');

  const browser = await page.context().newCDPSession(page);
  const data = { items: [], files, dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await browser.send('Input.dispatchDragEvent', { type, x: 100, y: 100, data });
  }
  await until('the dropped files', () => page.evaluate('paths.length === 2'));
  assert.deepEqual(await page.evaluate('paths'), files);
});

test('a key of the View menu is reported unless the page took it', async (t) => {
  const { page, window } = await openPage(t, {
    script: `addEventListener('keydown', (event) => {
      if (event.key === 'F11') event.preventDefault();
    })`,
  });
  const keys: string[] = [];
  window.onMenuKey((key) => keys.push(key));
  for (const key of ['F11', 'Control+c', 'Control+0']) await page.keyboard.press(key);
  await until('the key', () => keys.length > 0);
  assert.deepEqual(keys, ['Ctrl+0']);
});

interface OpenPage {
  desktop: Desktop;
  window: DesktopWindow;
  page: Page;
  profile: string;
}

/** Opens a window on a desktop of its own. `script` runs before the page, with its `desktop`. */
async function openPage(
  t: TestContext,
  { profile = temporaryFolder(), script }: Partial<Record<string, string>>,
): Promise<OpenPage> {
  const file = path.join(profile, 'page.html');
  writeFileSync(file, '<!doctype html>');
  const desktop = await startChromium({
    profile,
    displays: [{ x: 0, y: 0, width: 1920, height: 1080 }],
    debuggingPort: true,
    permissionsOf: () => [],
  });
  t.after(desktop.end);
  const window = await desktop.createWindow({
    title: 'Show',
    bounds: { x: 100, y: 100, width: 900, height: 560 },
    minSize: { width: 820, height: 520 },
    background: '#0d0f12',
    page: file,
    zoomFactor: 0.9,
    runsShow: false,
    beforePage: () => `(desktop) => { ${script} }`,
  });
  await window.loaded;
  const link = linkToBrowser(path.join(profile, 'DevToolsActivePort'));
  t.after(link.end);
  const page = await until('the page', async () => (await link.pages())[0]);
  return { desktop, window, page, profile };
}
