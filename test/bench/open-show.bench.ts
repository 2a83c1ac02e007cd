import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { startTavolen } from '../support/app';
import { newProject, runMenu } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { showFigure } from './figures';

const CUES = 5_000;
const RUNS = 5;

const folder = temporaryFolder();
const [big, small] = [CUES, CUES / 10].map((count) => {
  const file = path.join(folder, `${count}.tavl`);
  const cues = Array.from({ length: count }, (_, row) => ({
    type: 'Audio',
    number: `${row + 1}`,
    name: `Cue ${row + 1}`,
    file: `/shows/premiere/sounds/scene-${row}.wav`,
    mixerOutputRouting: Array.from({ length: 10 }, (_, output) => ({ output: output + 1 })),
  }));
  writeFileSync(file, JSON.stringify({ cues, cuelists: [{ id: 'cl_1', cues }] }, null, 2));
  return file;
});

const dialogs = Array.from({ length: RUNS + 1 }, () => [big ?? '', small ?? '']).flat();
const app = await startTavolen({ dialogs });
const page = await newProject(app);

/** Until the list can be seen, from the answer of the file dialog. */
async function timeToOpen(): Promise<number> {
  await runMenu(page, 'new');
  await page.locator('#cueTableBody [data-cue]').first().waitFor({ state: 'detached' });
  return page.evaluate(async () => {
    const begin = performance.now();
    document.querySelector<HTMLElement>('[data-menu-action="open"]')?.click();
    while (!document.querySelector('#cueTableBody [data-cue]')) {
      await new Promise(requestAnimationFrame);
    }
    return performance.now() - begin;
  });
}

await showFigure({
  name: `Open a show of ${CUES} cues, beside one of ${CUES / 10}`,
  atMost: 12,
  runs: RUNS,
  measure: async () => (await timeToOpen()) / (await timeToOpen()),
});
await app.close();
