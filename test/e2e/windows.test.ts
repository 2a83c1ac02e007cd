import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { type RunningTavolen, startTavolen } from '../support/app';
import { newProject } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

test('windows open in their sizes and spring back when made too small', async (t) => {
  const workArea = { x: 0, y: 0, width: 1920, height: 1040 };
  const app = await startTavolen({ displays: [{ ...workArea, height: 1080, workArea }] });
  t.after(app.close);

  const sizes = {
    start: { opened: '900x560', smallest: '820x520' },
    settings: { opened: '980x680', smallest: '820x560' },
    workspace: { opened: '1800x977', smallest: '1180x760' },
  };
  for await (const [kind, page] of openWindows(app)) {
    const browser = await page.context().newCDPSession(page);
    const { windowId, bounds } = await browser.send('Browser.getWindowForTarget');
    assert.equal(`${bounds.width}x${bounds.height}`, sizes[kind].opened, kind);

    await browser.send('Browser.setWindowBounds', {
      windowId,
      bounds: { width: 500, height: 300 },
    });
    await until(`the smallest ${kind} window`, async () => {
      const { bounds } = await browser.send('Browser.getWindowBounds', { windowId });
      return `${bounds.width}x${bounds.height}` === sizes[kind].smallest;
    });
  }
});

test('nothing that is dropped, pressed or clicked takes a window from its page', async (t) => {
  const stranger = path.join(temporaryFolder(), 'stranger.html');
  await writeFile(stranger, '<title>Stranger</title>');
  const app = await startTavolen();
  t.after(app.close);

  for await (const [kind, page] of openWindows(app)) {
    const address = page.url();
    const open = page.context().pages().length;
    await noteRefusedKeys(page);

    await dropFile(page, stranger);
    for (const key of ['F5', 'Control+r', 'Control+n', 'Control+t']) await page.keyboard.press(key);
    assert.equal(await page.evaluate(() => window.open('about:blank')), null, kind);
    assert.equal(
      await page.evaluate(
        (href) => navigation.navigate(href).committed?.catch((error) => error.name),
        `file://${stranger}`,
      ),
      'AbortError',
      kind,
    );

    await until('the end of strange windows', () => page.context().pages().length === open);
    assert.equal(page.url(), address);
    // A page that had loaded anew would have forgotten them.
    assert.deepEqual(await refusedKeys(page), ['F5', 'r', 'n', 't'], kind);
  }
});

test('while one window is busy, the others answer', async (t) => {
  const app = await startTavolen();
  t.after(app.close);
  const start = await app.page('start');
  await start.getByRole('button', { name: 'Settings' }).click();
  const settings = await app.page('settings');

  const busy = settings.evaluate(() => {
    const end = performance.now() + 5000;
    while (performance.now() < end);
    return 'the busy one';
  });
  const other = start.evaluate(async () => {
    await PageBridge.getStartupCommand();
    return 'the other';
  });
  assert.equal(await Promise.race([busy, other]), 'the other');
  await busy;
});

/** The three windows, each as soon as it is open. */
async function* openWindows(
  app: RunningTavolen,
): AsyncGenerator<['start' | 'settings' | 'workspace', Page]> {
  const start = await app.page('start');
  yield ['start', start];
  await start.getByRole('button', { name: 'Settings' }).click();
  yield ['settings', await app.page('settings')];
  yield ['workspace', await newProject(app)];
}

async function dropFile(page: Page, file: string): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await browser.send('Input.dispatchDragEvent', {
      type,
      x: 100,
      y: 100,
      data: { items: [], files: [file], dragOperationsMask: 1 },
    });
  }
}

/** Without a screen the browser has no keys of its own, but the page knows whether it would get them. */
async function noteRefusedKeys(page: Page): Promise<void> {
  await page.evaluate(() => {
    window.presses = [];
    addEventListener('keydown', (press) => window.presses?.push(press));
  });
}

function refusedKeys(page: Page): Promise<string[] | undefined> {
  return page.evaluate(() =>
    window.presses?.filter((press) => press.defaultPrevented).map(({ key }) => key),
  );
}

declare const window: Window & { presses?: KeyboardEvent[] };
