import { createSettingsManager } from '../../app/main/settings/settings-manager';
import { startTavolen } from '../support/app';
import { temporaryFolder } from '../support/temporary-folder';
import { showFigure, timeOf } from './figures';

const LOADS = 100;

const userData = temporaryFolder();
const point = { x: 0.5, y: 0.5 };
const zone = { geometryMode: 'mesh4', meshPoints: Array(16).fill(point) };
const output = { isDefault: false, zones: Array(4).fill(zone) };
await createSettingsManager(userData).save({ video: { outputProfiles: Array(8).fill(output) } });

/** Each time by a store that has not seen the file yet. */
async function firstLoads(): Promise<void> {
  for (let load = 0; load < LOADS; load += 1) await createSettingsManager(userData).load();
}

const settings = createSettingsManager(userData);
async function furtherLoads(): Promise<void> {
  for (let load = 0; load < LOADS; load += 1) await settings.load();
}

await showFigure({
  name: 'Load unchanged settings, beside a first load',
  atMost: 0.05,
  measure: async () => (await timeOf(furtherLoads)) / (await timeOf(firstLoads)),
});

const app = await startTavolen();
const start = await app.page('start');

/**
 * How long it takes to add 5,000 rows that somebody named, and to follow them up. Nothing is
 * translated in a frame of the same page.
 */
function addRows(where: 'page' | 'frame'): Promise<number> {
  return start.evaluate(async (where) => {
    const frame = document.createElement('iframe');
    document.body.replaceChildren(frame);
    const page = (where === 'frame' && frame.contentDocument) || document;
    const table = page.createElement('div');
    table.dataset.i18nIgnore = '';
    page.body.append(table);
    const begin = performance.now();
    for (let row = 0; row < 5000; row += 1) {
      const line = page.createElement('div');
      line.innerHTML = `<span>${row}</span><span title="Audio">Audio</span><span>00:10</span>`;
      table.append(line);
    }
    // Observers are called before this goes on.
    await Promise.resolve();
    return performance.now() - begin;
  }, where);
}

await showFigure({
  name: 'Add 5,000 named rows, beside a page without translation',
  atMost: 1.25,
  measure: async () => (await addRows('page')) / (await addRows('frame')),
});
await app.close();
