import { randomFillSync } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { open, rm } from 'node:fs/promises';
import path from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as wait } from 'node:timers/promises';
import { replaceFile } from '../../app/main/files/replace-file';
import { createPackages } from '../../app/main/packages/requests';
import { createSystemClock } from '../../app/morvane-core/clock';
import { dialogPage } from '../support/page-dialogs';
import { temporaryFolder } from '../support/temporary-folder';
import { showFigure, timeOf } from './figures';

const MB = 2 ** 20;
const folder = temporaryFolder();
const packageFile = path.join(folder, 'Gala.tavlp');

/** Media that are compressed already, of 100 MB each. */
async function makeMedia(count: number): Promise<string[]> {
  const noise = Buffer.alloc(MB);
  const files = Array.from({ length: count }, (_, i) => path.join(folder, `${count}-${i}.mp3`));
  for (const name of files) {
    const file = await open(name, 'w');
    for (let written = 0; written < 100; written++) await file.write(randomFillSync(noise));
    await file.close();
  }
  return files;
}

const packages = createPackages({
  appFolder: path.resolve('build/app'),
  clock: createSystemClock(),
  dialogs: {
    showSaveDialog: async () => packageFile,
    showOpenDialog: async () => [packageFile],
    askAboutFile: async (_from, { cancelId }) => cancelId,
  },
  folder: {
    getConfiguredProjectFolder: async () => folder,
    resolveProjectDialogPath: async (name) => path.join(folder, name),
  },
  mayBeMedia: async () => true,
  date: () => new Date(),
});

async function exportAll(files: readonly string[]): Promise<void> {
  const data = JSON.stringify({ cues: files.map((file) => ({ file })) });
  const piece = { data, at: 0, length: data.length, projectName: 'Gala' };
  const reply = await packages.exportMorvanePackage(dialogPage, piece);
  if (!reply.ok) throw new Error(reply.error);
}

async function importAll(): Promise<void> {
  const reply = await packages.importMorvanePackage(dialogPage);
  if (!reply.ok || reply.canceled) throw new Error('The package was not imported.');
  await rm(reply.importFolder, { recursive: true });
}

async function copyAll(files: readonly string[]): Promise<void> {
  const copy = path.join(folder, 'copy');
  for (const file of files) await replaceFile(copy, createReadStream(file));
  await rm(copy);
}

const few = await makeMedia(2);
for (let run = 0; run < 3; run++) {
  await exportAll(few);
  await importAll();
}
const memoryForFew = process.resourceUsage().maxRSS;
const media = await makeMedia(20);

await showFigure({
  name: 'Export 2 GB of compressed media, beside copying them',
  atMost: 2.5,
  runs: 3,
  measure: async () =>
    (await timeOf(() => exportAll(media))) / (await timeOf(() => copyAll(media))),
});

await showFigure({
  name: 'Import them, beside copying them',
  atMost: 3,
  runs: 3,
  measure: async () => (await timeOf(importAll)) / (await timeOf(() => copyAll(media))),
});

await showFigure({
  name: 'Memory for that, above that for 200 MB',
  unit: 'MB',
  atMost: 50,
  runs: 1,
  measure: () => (process.resourceUsage().maxRSS - memoryForFew) / 1024,
});

await showFigure({
  name: 'Event loop delay during an export, above the idle one',
  unit: 'ms',
  atMost: 5,
  runs: 3,
  measure: async () => (await delayDuring(() => exportAll(media))) - (await delayDuring(rest)),
});

/** The 99th percentile in milliseconds. */
async function delayDuring(work: () => Promise<unknown>): Promise<number> {
  const delays = monitorEventLoopDelay({ resolution: 1 });
  delays.enable();
  await work();
  delays.disable();
  return delays.percentile(99) / 1e6;
}

function rest(): Promise<void> {
  return wait(3000);
}
