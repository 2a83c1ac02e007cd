import assert from 'node:assert/strict';
import { copyFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { makeMedia } from '../support/media';
import { drawn, selectCue, startWithShow } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

/** How much of the waveform's picture is filled, by tenths of its width. */
function loudnessOf(page: Page): Promise<number[]> {
  return page.evaluate(() => {
    const canvas = document.getElementById('cueEditorCanvas') as HTMLCanvasElement;
    const tenth = Math.floor(canvas.width / 10);
    const context = canvas.getContext('2d');
    return Array.from({ length: 10 }, (_, i) => {
      const pixels = context?.getImageData(i * tenth, 0, tenth, canvas.height).data ?? [];
      let filled = 0;
      for (let at = 3; at < pixels.length; at += 4) if (pixels[at] !== 0) filled += 1;
      return filled / (tenth * canvas.height);
    });
  });
}

test('a file that is exported anew while it is scanned shows its new sound, also later', async () => {
  const userData = temporaryFolder();
  const file = path.join(temporaryFolder(), 'song.mp3');
  const loud = await makeMedia({ type: 'mp3', seconds: 900, sound: ['noise'] });
  const silent = await makeMedia({ type: 'mp3', seconds: 20, sound: ['silence'] });
  copyFileSync(loud, file);
  const cue = { id: '1', number: '1', name: 'Song', type: 'Audio', file };
  const show = { cues: [cue, { id: '2', number: '2', name: 'Unset', type: 'Audio' }] };
  const open = async (whenLoaded = async (_page: Page) => {}) => {
    const [app, page] = await startWithShow(show, { userData });
    await whenLoaded(page);
    await selectCue(page, 'Song');
    await page.getByRole('tab', { name: 'Cue Editor' }).click();
    return { app, page };
  };
  const shown = (page: Page) =>
    until('the new waveform', async () => {
      const isThere = (await page.locator('#cueEditorWaveform').getAttribute('title')) ?? '';
      const loudness = isThere.includes('Source') ? await loudnessOf(page) : [1];
      return loudness.every((share) => share < 0.05);
    });

  const first = await open(async (page) => {
    await page.locator('.cue-waveform-icon[title^="Scanning"]').waitFor();
    copyFileSync(silent, file);
  });
  try {
    await shown(first.page);
  } finally {
    await first.app.close();
  }
  const second = await open();
  try {
    await shown(second.page);
    // Without a file there is nothing to look for, not even once a picture.
    await selectCue(second.page, 'Unset');
    await second.page.getByText('Native waveform unavailable').waitFor();
    for (let pictures = 0; pictures < 10; pictures += 1) await drawn(second.page);
    const failures = second.page.locator('#drawer').getByText('Native waveform failed');
    await failures.first().waitFor({ state: 'attached' });
    assert.equal(await failures.count(), 1);
  } finally {
    await second.app.close();
  }
});
