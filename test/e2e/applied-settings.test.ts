/*
 * Saves settings through the bridge of the settings window and reads the workspace's log to see
 * them arrive. Only lines added after the workspace is ready are compared.
 */
import { test } from 'node:test';
import { startTavolen } from '../support/app';
import { untilEqual } from '../support/until';

test('settings that another window saves apply in the workspace at once', async (t) => {
  const app = await startTavolen();
  t.after(app.close);
  const start = await app.page('start');
  await start.getByRole('button', { name: 'Settings' }).click();
  const settings = await app.page('settings');
  await start.getByRole('button', { name: 'New Project' }).click();
  const workspace = await app.page('workspace');
  await workspace.locator('#drawer', { hasText: 'ready' }).waitFor();
  const log = async () => {
    const lines = await workspace.locator('#drawer > *').allTextContents();
    // Drops the bracketed prefix, so that lines can be compared by their text.
    return lines.map((line) => line.replace(/^\[.*?\] /, ''));
  };
  const before = (await log()).length;
  const news = async () => (await log()).slice(before);

  await settings.evaluate(() => PageBridge.saveSettings({ recovery: { intervalMinutes: 7 } }));
  await untilEqual(news, ['Settings applied to Tavolen runtime']);
  await settings.evaluate(() =>
    PageBridge.saveSettings({ audio: { outputProfiles: [{ name: 'Foyer' }] } }),
  );
  // `news` still counts from `before`, so the line of the first save comes first. Only the change
  // of output profiles marks the project unsaved.
  await untilEqual(news, [
    'Settings applied to Tavolen runtime',
    'Settings applied to Tavolen runtime',
    'Project marked unsaved due to Settings change',
  ]);
});
