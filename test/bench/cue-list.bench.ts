import type { Page } from 'playwright-core';
import type { RunningTavolen } from '../support/app';
import { startWithShow } from '../support/steps';
import { showFigure } from './figures';
import { measureIn } from './page-time';

const SIZES = [100, 1_000, 5_000] as const;
const RUNS = 20;
const RUNNING = 50;
const WATCHED_MS = 5_000;

/** A show whose second list is empty, so that the first can appear again and again. */
async function openShow(count: number): Promise<[RunningTavolen, Page]> {
  const cues = Array.from({ length: count }, (_, row) => ({
    id: `c${row}`,
    type: 'Hold',
    number: `${row + 1}`,
    name: `Cue ${row + 1}`,
    duration: '10:00',
    preWait: row < RUNNING / 2 ? '01:00' : '00:00',
  }));
  const lists = [
    { id: 'full', name: 'Full', cues },
    { id: 'empty', name: 'Empty', cues: [] },
  ];
  const [app, page] = await startWithShow({ cuelists: lists });
  await measureIn(page);
  return [app, page];
}

/** Beside a bare table with the same texts. */
async function appear(): Promise<number> {
  const tabs = [...document.querySelectorAll<HTMLElement>('[role="tab"]')];
  const showList = (name: string) => tabs.find((tab) => tab.textContent?.startsWith(name))?.click();
  const rows = [...document.querySelectorAll('.cue-row')].map((row) =>
    [...row.children].map(({ textContent }) => textContent?.trim() ?? ''),
  );
  await pageTimeOf(() => showList('Empty'));
  const time = await pageTimeOf(() => showList('Full'));
  await pageTimeOf(() => showList('Empty'));
  const table = document.createElement('table');
  const bare = await pageTimeOf(() => {
    for (const texts of rows) {
      const row = document.createElement('tr');
      for (const text of texts) {
        const cell = document.createElement('td');
        cell.textContent = text;
        row.append(cell);
      }
      table.append(row);
    }
    document.getElementById('cueTableBody')?.after(table);
  });
  table.remove();
  await pageTimeOf(() => showList('Full'));
  return time / bare;
}

function selectNext(): Promise<number> {
  return pageTimeOf(() => document.getElementById('v2NextCueBtn')?.click());
}

async function scroll(): Promise<number> {
  const area = document.querySelector('.cue-list-table-scroll');
  const times: number[] = [];
  for (let step = 0; step < 60; step += 1) {
    // Up and down over what the smallest list has, too.
    times.push(await pageTimeOf(() => area?.scrollBy(0, step % 24 < 12 ? 170 : -170)));
  }
  return times.sort((a, b) => a - b)[56] ?? Number.NaN;
}

function rename(): Promise<number> {
  const name = document.querySelector('.cue-name-text');
  name?.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
  document.execCommand('insertText', false, `Cue ${Math.random()}`);
  return pageTimeOf(() =>
    name?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true })),
  );
}

/** What is written while cues run, apart from where their times and levels stand. */
async function strayWrites(ms: number): Promise<string[]> {
  const moving = `#activeCuesList, .delay-countdown-active, #masterVuPanel, #morvaneStatusBar`;
  const strays = new Set<string>();
  const observer = new MutationObserver((changes) => {
    for (const { type, target, addedNodes, removedNodes } of changes) {
      const element = target instanceof Element ? target : target.parentElement;
      const elements = [...addedNodes, ...removedNodes].some((node) => node instanceof Element);
      if (elements || !element?.closest(moving)) {
        strays.add(`${type} in ${element?.id || element?.className}`);
      }
    }
  });
  observer.observe(document, {
    subtree: true,
    childList: true,
    attributes: true,
    characterData: true,
  });
  await new Promise((passed) => setTimeout(passed, ms));
  observer.disconnect();
  return [...strays];
}

const shows = await Promise.all(SIZES.map(openShow));
const [small, , big] = shows.map(([, page]) => page);
if (!small || !big) throw new Error('A show is missing.');

await showFigure({
  name: '5000 cues appear, beside a bare table',
  atMost: 0.4,
  runs: RUNS,
  measure: () => big.evaluate(appear),
});
const comparisons = [
  { name: 'Select the next cue', atMost: 2.5, runs: RUNS, measure: selectNext },
  { name: 'Store a name', atMost: 2.5, runs: RUNS, measure: rename },
  // Each run has many frames of its own.
  { name: 'Scroll, 95th percentile', atMost: 3, runs: 5, measure: scroll },
];
for (const { name, measure, ...figure } of comparisons) {
  for (const [at, [, page]] of shows.entries()) {
    if (page === small) continue;
    await showFigure({
      ...figure,
      name: `${name}, ${SIZES[at]} cues beside ${SIZES[0]}`,
      measure: async () => (await page.evaluate(measure)) / (await small.evaluate(measure)),
    });
  }
}

for (let go = 0; go < RUNNING; go += 1) await big.locator('#goBtn').click();
// The scrollbars hide themselves.
await big.waitForTimeout(2000);
await showFigure({
  name: `Other places written to while ${RUNNING} cues run`,
  unit: '',
  atMost: 0,
  runs: 1,
  async measure() {
    const strays = await big.evaluate(strayWrites, WATCHED_MS);
    if (strays.length > 0) console.log(strays.join('\n'));
    return strays.length;
  },
});
await Promise.all(shows.map(([app]) => app.close()));
