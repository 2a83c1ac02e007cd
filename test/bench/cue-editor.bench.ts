/** The cue editor in a big show that runs, on a long file with many points. */
import { spawn } from 'node:child_process';
import type { Page } from 'playwright-core';
import { captureSound } from '../support/capture';
import { makeMedia, makeNoise } from '../support/media';
import { startSoundDevice } from '../support/sound-device';
import { selectCue, startWithShow, withoutStopQuestion } from '../support/steps';
import { showFigure, timeOf } from './figures';
import { measureIn } from './page-time';

const DRAG_MS = 3000;
const STEPS = 20;

const device = await startSoundDevice();
const long = await makeMedia({ type: 'mp3', seconds: 1200, sound: ['noise', 330] });
const short = await makeNoise('wav', 4);
const scanned = await Promise.all(
  Array.from({ length: 8 }, (_, i) =>
    makeMedia({ type: 'flac', seconds: 120, sound: ['noise', 200 + i] }),
  ),
);

const cue = (number: number, file: string, fields: object = {}) => ({
  id: `c${number}`,
  type: 'Audio',
  number: `${number}`,
  name: `Cue ${number}`,
  file,
  ...fields,
});
const points = {
  cueEditorMarkers: {
    in: 5,
    out: 95,
    markers: Array.from({ length: 50 }, (_, i) => ({ percent: 6 + 1.7 * i, loopCount: i % 3 })),
  },
  cueEditorGainEnvelope: {
    keyframes: Array.from({ length: 30 }, (_, i) => ({
      id: `g${i}`,
      percent: 3 + 3.1 * i,
      gainDb: -((7 * i) % 40),
      interpolation: i % 2 ? 'curve' : 'linear',
    })),
  },
};
const running = { loopEnabled: true };
const cues = Array.from({ length: 1000 }, (_, i) =>
  i < 6 ? cue(i, short, running) : cue(i, i < 10 ? long : short, i < 10 ? points : {}),
);
const [app, page] = await startWithShow(
  { cues },
  { environment: device.environment, userData: withoutStopQuestion() },
);

try {
  await measureIn(page);
  for (let i = 0; i < 6; i += 1) await go(page, `Cue ${i}`);
  await selectCue(page, 'Cue 6');
  await page.getByRole('tab', { name: 'Cue Editor' }).click();
  await page.locator('#cueEditorWaveform[title*="Native Media Engine"]').waitFor();

  for (const [name, gesture] of [
    ['zoom', zoom],
    ['drag of In', () => drag('in')],
    ['drag of a gain point', () => drag('gain g9')],
  ] as const) {
    await showFigure({
      name: `${name}: time between frames, beside an empty loop`,
      atMost: 1.5,
      runs: 1,
      warm: true,
      measure: async () => {
        const idle = await framesDuring(() => page.waitForTimeout(DRAG_MS / 3));
        return (await framesDuring(gesture)) / idle;
      },
    });
  }

  await showFigure({
    name: 'arrow key to an analysed cue, beside the General tab',
    atMost: 2,
    runs: 1,
    warm: true,
    measure: async () => {
      const inEditor = await medianOf(STEPS, selectNext);
      await page.getByRole('tab', { name: 'General' }).click();
      return inEditor / (await medianOf(STEPS, selectNext));
    },
  });

  await showFigure({
    name: 'from Play to the first sample, beside ffplay',
    atMost: 2,
    runs: 1,
    warm: true,
    measure: async () => {
      await page.getByRole('tab', { name: 'Cue Editor' }).click();
      await page.evaluate(() => document.getElementById('previewStopBtn')?.click());
      await page.locator('#drawer').getByText('Stopped all cues').waitFor();
      await page.waitForTimeout(500);
      const preview = await medianOf(10, () =>
        untilHeard(async () => {
          await page.getByRole('button', { name: 'Play preview' }).click();
          return () => page.getByRole('button', { name: 'Stop preview' }).click();
        }),
      );
      const player = await medianOf(10, () => untilHeard(playWithFfplay));
      return preview / player;
    },
  });
} finally {
  await app.close();
}
await showFigure({
  name: 'GO while files are scanned, beside none',
  atMost: 1.5,
  runs: 1,
  warm: true,
  measure: async () => (await goTime(scanned)) / (await goTime([])),
});
await device.end();

async function go(on: Page, name: string): Promise<void> {
  await selectCue(on, name);
  await on.locator('#goBtn').click();
}

/** The 95th percentile of the times between frames. */
async function framesDuring(gesture: () => Promise<unknown>): Promise<number> {
  await page.evaluate(() => {
    const times: number[] = [];
    Object.assign(window, { frameTimes: times });
    let last = performance.now();
    const frame = (now: number) => {
      times.push(now - last);
      last = now;
      if ('frameTimes' in window && window.frameTimes === times) requestAnimationFrame(frame);
    };
    requestAnimationFrame(frame);
  });
  await gesture();
  const times = await page.evaluate(() => {
    const { frameTimes } = window as unknown as { frameTimes: number[] };
    Object.assign(window, { frameTimes: null });
    return frameTimes.slice(1);
  });
  return times.sort((a, b) => a - b)[Math.floor(0.95 * times.length)] ?? Number.NaN;
}

async function zoom(): Promise<void> {
  await page.locator('#cueEditorWaveform').hover();
  await page.keyboard.down('Control');
  const end = performance.now() + DRAG_MS;
  for (let i = 0; performance.now() < end; i += 1) {
    await page.mouse.wheel(0, i % 60 < 30 ? -100 : 100);
    await page.waitForTimeout(16);
  }
  // All of it is in view again for what comes then.
  for (let i = 0; i < 20; i += 1) {
    await page.mouse.wheel(0, 300);
    await page.waitForTimeout(30);
  }
  await page.keyboard.up('Control');
}

async function drag(grip: string): Promise<void> {
  const wave = await page.locator('#cueEditorWaveform').boundingBox();
  await page.locator(`[data-grip="${grip}"]`).hover({ force: true });
  await page.mouse.down();
  const end = performance.now() + DRAG_MS;
  for (let i = 0; wave && performance.now() < end; i += 1) {
    const share = 0.3 + 0.2 * Math.sin(i / 20);
    await page.mouse.move(wave.x + wave.width * share, wave.y + wave.height * share);
    await page.waitForTimeout(8);
  }
  await page.mouse.up();
}

async function selectNext(): Promise<number> {
  return page.evaluate(() => pageTimeOf(() => document.getElementById('v2NextCueBtn')?.click()));
}

async function medianOf(runs: number, measure: () => Promise<number>): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < runs; run += 1) times.push(await measure());
  return times.sort((a, b) => a - b)[Math.floor(runs / 2)] ?? Number.NaN;
}

/** From the start until the device hears something. */
async function untilHeard(start: () => Promise<() => unknown>): Promise<number> {
  const recording = await device.record();
  const heard = new Promise<void>((resolve) => {
    recording.onSamples((samples) => samples.some((sample) => sample !== 0) && resolve());
  });
  let stop: () => unknown = () => {};
  const time = await timeOf(async () => {
    stop = await start();
    await heard;
  });
  await stop();
  await recording.end();
  return time;
}

async function playWithFfplay() {
  const args = ['-nodisp', '-v', 'quiet', '-ss', '60', long];
  const environment = { ...process.env, ...device.environment, SDL_AUDIODRIVER: 'pulse' };
  const player = spawn('ffplay', args, { env: environment });
  return () => player.kill();
}

/** Of a prepared cue, until its first sample, while these files are being scanned. */
async function goTime(files: readonly string[]): Promise<number> {
  const capture = captureSound(2);
  const others = Array.from({ length: 200 }, (_, i) => files[i % files.length] ?? '');
  const list = [cue(1, short, running), ...others.map((file, i) => cue(i + 2, file && `${file}`))];
  const options = { args: capture.args, userData: withoutStopQuestion() };
  const [other, show] = await startWithShow({ cues: list }, options);
  try {
    await measureIn(show);
    return await medianOf(STEPS, async () => {
      await selectCue(show, 'Cue 1');
      await show.waitForTimeout(200);
      const before = await show.locator('#drawer').getByText('Starting cue 1 ').count();
      const time = await timeOf(async () => {
        await show.locator('#goBtn').click();
        await show.locator('#drawer').getByText('Starting cue 1 ').nth(before).waitFor();
      });
      const stopped = show.locator('#drawer').getByText('Stopped all cues');
      const stops = await stopped.count();
      await show.locator('#previewStopBtn').click();
      await stopped.nth(stops).waitFor();
      return time;
    });
  } finally {
    await other.close();
  }
}
