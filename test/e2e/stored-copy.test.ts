import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { startTavolen } from '../support/app';
import { crashAndLoadAgain } from '../support/crash';
import { leaveBy, newProject } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

test('the page keeps a copy of the visible list, whatever ends it', async (t) => {
  const userData = temporaryFolder();
  let app = await startTavolen({ userData });
  t.after(() => app.close());
  const page = await newProject(app);
  const warnings: string[] = [];
  page.on('console', (line) => line.type() === 'warning' && warnings.push(line.text()));

  await add(page, 'Hold');
  await until('the copy', async () => (await storedCues(page)) === 'Hold Cue 1');

  // A full store costs the copy, never the edit.
  await page.evaluate(() => {
    localStorage.setItem('morvane-cues', '');
    for (let size = 8_000_000; size >= 1; size /= 2) {
      try {
        localStorage.setItem(`fill ${size}`, 'x'.repeat(size));
      } catch {}
    }
  });
  await add(page, 'Hold');
  await until('the warning', () => warnings.length > 0);
  await add(page, 'Hold');
  await page.waitForTimeout(1100);
  assert.equal(warnings.length, 1, warnings.join('\n'));
  await page.evaluate(() => localStorage.clear());

  await add(page, 'Group');
  await page.close({ runBeforeUnload: true });
  await leaveBy(page, 'Close Project');
  await app.close();

  app = await startTavolen({ userData });
  assert.equal(
    await storedCues(await app.page('start')),
    'Hold Cue 1, Hold Cue 2, Hold Cue 3, Group Cue 1',
  );
});

test('a show that was never saved comes back after a crash of the page', async (t) => {
  const app = await startTavolen();
  t.after(() => app.close());
  const page = await newProject(app);
  await add(page, 'Hold');
  await until('the copy', async () => (await storedCues(page)) === 'Hold Cue 1');

  const evaluate = await crashAndLoadAgain(page);
  await until('the cue, and that no file holds it', async () => {
    const text = String(await evaluate('document.body.innerText'));
    return text.includes('Hold Cue 1') && text.includes('● Unsaved');
  });
});

async function add(page: Page, type: string): Promise<void> {
  await page.getByRole('button', { name: type, exact: true }).click();
}

function storedCues(page: Page): Promise<string> {
  return page.evaluate(() => {
    const cues = JSON.parse(localStorage.getItem('morvane-cues') || '[]');
    return cues.map(({ name }: { name: string }) => name).join(', ');
  });
}
