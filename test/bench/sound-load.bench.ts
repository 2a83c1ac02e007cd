import { type ChildProcess, spawn } from 'node:child_process';
import { linkSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { makeNoise } from '../support/media';
import { processesOf } from '../support/processes';
import { startSoundDevice } from '../support/sound-device';
import { allGroup, selectCue, startWithShow, withoutStopQuestion } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { showFigure } from './figures';

/** What many long cues cost while they play, beside a program that does nothing but mix them. */

/** Each cue has one piece of its file decoded in this time. */
const SECONDS = 30;
/** By then all have started. */
const STARTED_MS = 15_000;
/** After that time and this, each has all the memory that it needs, and goes on like that. */
const SETTLED_MS = 15_000;
const FILE_SECONDS = 600;
const TICKS_A_SECOND = 100;

const TYPES = ['wav', 'flac', 'mp3', 'ogg'];
const folder = temporaryFolder();
const files: string[] = [];
while (files.length < 64) {
  for (const type of TYPES) {
    // Under the same name it would be decoded once for all.
    const file = path.join(folder, `${files.length}.${type}`);
    linkSync(await makeNoise(type, FILE_SECONDS), file);
    files.push(file);
  }
}
const group = (name: string, count: number, fields?: object) =>
  allGroup(
    name,
    files.slice(0, count).map((file, i) => ({
      number: `${name} ${i}`,
      name: `${i}`,
      type: 'Audio',
      file,
      durationSeconds: FILE_SECONDS,
      stopFadeEnabled: false,
      ...fields,
    })),
  );
const cues = [
  ...group('Thirty', 30),
  ...group('All', 64),
  ...group('Fading', 64, { fadeInEnabled: true, fadeInTime: '95' }),
];

const device = await startSoundDevice();
const userData = withoutStopQuestion();
const [app, page] = await startWithShow({ cues }, { environment: device.environment, userData });

/** What the pages took in each measurement. */
const pages: Record<string, number> = {};

/** Processor time that they have taken so far, in seconds, with what their ended children took. */
function cpuOf(ids: readonly number[]): number {
  const ticks = ids.flatMap((id) => {
    const fields = readFileSync(`/proc/${id}/stat`, 'utf8')
      .replace(/^.*\) /, '')
      .split(' ');
    return fields.slice(11, 15).map(Number);
  });
  return ticks.reduce((sum, ticks) => sum + ticks, 0) / TICKS_A_SECOND;
}

function ours(): { main: number; pages: number } {
  const all = processesOf(userData);
  const idsOf = (isIt: (command: string) => boolean) =>
    all.filter(({ command }) => isIt(command)).map(({ id }) => id);
  return {
    main: cpuOf(idsOf((command) => !/--type=|--user-data-dir/.test(command))),
    pages: cpuOf(idsOf((command) => command.includes('--type=renderer'))),
  };
}

function mixWithFfmpeg(count: number): ChildProcess {
  const inputs = files.slice(0, count).flatMap((file) => ['-re', '-i', file]);
  const mix = ['-filter_complex', `amix=inputs=${count}`, '-f', 'null', '-'];
  return spawn('ffmpeg', ['-v', 'error', '-nostdin', ...inputs, ...mix], { stdio: 'ignore' });
}

async function cpuBesideFfmpeg(name: string, count: number): Promise<number> {
  await selectCue(page, name);
  await page.locator('#goBtn').click();
  const ffmpeg = mixWithFfmpeg(count);
  const theirs = () => cpuOf([ffmpeg.pid ?? 0]);
  async function measureAfter(ms: number): Promise<number> {
    await wait(ms);
    const before = { ...ours(), ffmpeg: theirs() };
    await wait(1000 * SECONDS);
    const after = { ...ours(), ffmpeg: theirs() };
    pages[name] = after.pages - before.pages;
    return (after.main - before.main) / (after.ffmpeg - before.ffmpeg);
  }
  // What new memory costs is up to the machine: a virtual one may take twenty times as long.
  const atFirst = await measureAfter(STARTED_MS);
  console.log(`In the first minute, while they take new memory: ${atFirst.toPrecision(3)} ×`);
  const settled = await measureAfter(SETTLED_MS);
  ffmpeg.kill('SIGKILL');
  await page.evaluate(() => document.getElementById('previewStopBtn')?.click());
  await wait(1000);
  return settled;
}

for (const [what, name, count] of [
  ['30 long cues', 'Thirty', 30],
  ['64 long cues', 'All', 64],
  ['64 long cues that fade', 'Fading', 64],
] as const) {
  await showFigure({
    name: `Processor time of ${what}, beside ffmpeg`,
    atMost: 1,
    runs: 1,
    warm: true,
    measure: () => cpuBesideFfmpeg(name, count),
  });
}
await showFigure({
  name: 'Processor time of the pages, 64 long cues beside 30',
  atMost: 2.5,
  runs: 1,
  measure: () => (pages.All ?? 0) / (pages.Thirty ?? 0),
});

await app.close();
await device.end();
