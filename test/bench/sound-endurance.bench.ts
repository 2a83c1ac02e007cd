/*
 * Builds four noise files, a group that plays them at once and the expected sum of their samples,
 * all shared by both figures. Each figure then runs `breaks`, which starts its own device and
 * application, records while the group plays, and looks for the sum in the recording. A whole
 * performance gives one stretch from the first frame to the last, so each stretch that ends early
 * is a break.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { startChild } from '../support/child';
import { makeNoise, soundOf } from '../support/media';
import { startSoundDevice } from '../support/sound-device';
import { allGroup, selectCue, startWithShow } from '../support/steps';
import { stretchesOf } from '../support/stretches';
import { showFigure } from './figures';

/** Ten minutes of four files together, recorded from a device and compared with their sum. */

const SECONDS = 600;
const RATE = 48_000;
/** So that their sum stays below the full level. */
const LEVEL_DB = -12;

const files = await Promise.all(
  ['wav', 'flac', 'mp3', 'ogg'].map((type) => makeNoise(type, SECONDS)),
);
const cues = allGroup(
  'Together',
  files.map((file, i) => ({
    number: `${i + 1}`,
    type: 'Audio',
    file,
    durationSeconds: SECONDS,
    mixerSourceDb: LEVEL_DB,
  })),
);
/**
 * Two interleaved channels, 57,600,000 samples in all, in the layout that the recording is
 * compared in.
 */
const sum = new Float32Array(2 * RATE * SECONDS);
for (const file of files) {
  const sound = soundOf(file);
  for (let i = 0; i < sum.length; i += 1) {
    // -12 dB is a factor of about 0.251. A file that decodes shorter counts as silence from its
    // end on.
    sum[i] = (sum[i] as number) + (sound[i] ?? 0) * 10 ** (LEVEL_DB / 20);
  }
}

/** How often the sound breaks off, also before its end, once so many seconds of it have passed. */
async function breaks({ busyCores, fromSecond }: { busyCores: number; fromSecond: number }) {
  const device = await startSoundDevice();
  const [app, page] = await startWithShow({ cues }, { environment: device.environment });
  const recording = await device.record();
  // Each child keeps one core busy with an endless loop until it is killed below.
  const others = Array.from({ length: busyCores }, () =>
    startChild(process.execPath, ['-e', 'for (;;);'], { stdio: 'ignore' }),
  );
  await selectCue(page, 'Together');
  await wait(2000);
  await page.locator('#goBtn').click();
  // One second short of the end, so that the status is read while the cues still play. The four
  // seconds after it let the end reach the recording.
  await wait(1000 * (SECONDS - 1));
  const status = await page.evaluate(() => PageBridge.nativePlaybackStatus());
  await wait(4000);
  for (const other of others) other.kill();
  await app.close();
  await recording.end();
  await device.end();

  const heard = stretchesOf(recording.samples(), sum, 1e-6);
  const ends = heard.map(({ sourceAt, frames }) => (sourceAt + frames) / RATE);
  // A first stretch that begins later than frame 0 means that the start is missing, which counts
  // as a break at 0 s.
  if (heard[0]?.sourceAt !== 0) ends.unshift(0);
  // Stretches of 0 to 200 s and 200 to 600 s end at 200 and 600, and the first of these is a
  // break.
  const early = ends.filter((second) => second < SECONDS);
  if (early.length > 0)
    console.log(`It broke off at ${early.map((s) => s.toFixed(2)).join(', ')} s.`);
  console.log(
    `The mixer came too late ${status.nativeGapCount} times, and works ${status.bufferSize} frames ahead.`,
  );
  // With nothing heard there is no count to give. Breaks before `fromSecond` are printed above but
  // not counted.
  return heard.length === 0 ? Number.NaN : early.filter((second) => second >= fromSecond).length;
}

for (const [name, how] of [
  ['Breaks in ten minutes', { busyCores: 0, fromSecond: 0 }],
  ['The same with four cores busy, after the first minute', { busyCores: 4, fromSecond: 60 }],
] as const) {
  await showFigure({ name, unit: '', atMost: 0, runs: 1, warm: true, measure: () => breaks(how) });
}
