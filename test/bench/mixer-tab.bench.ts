import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { makeMedia } from '../support/media';
import { type Recording, startSoundDevice } from '../support/sound-device';
import { allGroup, selectCue, startWithShow, withoutStopQuestion } from '../support/steps';
import { showFigure } from './figures';
import { measureIn } from './page-time';
import { createStopwatch, isSound } from './time-to-sound';

/** What a fader and a GO on ASIO cost, each beside the same where it is easy. */

const RUNS = 20;
const RATE = 48_000;
/** After this the next cue is prepared. */
const PREPARED_MS = 1000;

const file = await makeMedia({ type: 'wav', seconds: 20, sound: ['steady', 'steady'] });
const cue = (name: string, fields?: object) => ({
  id: name,
  number: name,
  name,
  type: 'Audio',
  file,
  durationSeconds: 20,
  stopFadeEnabled: false,
  loopEnabled: true,
  ...fields,
});
const holds = (count: number) =>
  Array.from({ length: count }, (_, row) => ({ number: `${row}`, name: `${row}`, type: 'Hold' }));

interface Opened {
  page: Page;
  recording: Recording;
  timeUntil: ReturnType<typeof createStopwatch>;
  close(): Promise<void>;
}

/** Each application has a device of its own, on which "Song" can be told by its level. */
async function open(others: readonly object[], engine = 'wasapi-shared'): Promise<Opened> {
  const device = await startSoundDevice();
  const [app, page] = await startWithShow(
    { cues: [cue('Song'), ...others], projectSettings: { audio: { engine } } },
    { environment: device.environment, userData: withoutStopQuestion() },
  );
  await measureIn(page);
  const recording = await device.record();
  return {
    page,
    recording,
    timeUntil: createStopwatch(recording),
    async close() {
      await app.close();
      await recording.end();
      await device.end();
    },
  };
}

const click = ({ page }: Opened, id: string) =>
  page.evaluate((id) => document.getElementById(id)?.click(), id);

/** A busy machine leaves holes in the sound, so a moment of silence is no end. */
async function stop(opened: Opened): Promise<void> {
  const silent = new Promise<void>((resolve) => {
    let silentFor = 0;
    const stopListening = opened.recording.onSamples((samples) => {
      silentFor = samples.every((sample) => sample === 0) ? silentFor + samples.length : 0;
      if (silentFor < RATE) return;
      stopListening();
      resolve();
    });
  });
  await click(opened, 'previewStopBtn');
  await silent;
}

async function go(opened: Opened): Promise<number> {
  await selectCue(opened.page, 'Song');
  await wait(PREPARED_MS);
  const time = await opened.timeUntil(isSound, () => click(opened, 'goBtn'));
  await stop(opened);
  return time;
}

/** It has to be selected, as it is when the show opens. */
async function playSong(opened: Opened): Promise<void> {
  const isSong = (sample: number) => Math.abs(sample - 0.5) < 0.01;
  await opened.timeUntil(isSong, () => click(opened, 'goBtn'));
  await click(opened, 'v2PreviousCueBtn');
  await opened.page.locator('[data-tab="levels"]').dispatchEvent('click');
}

/** Runs in the page. */
function moveFader(db: number): void {
  const fader = document.querySelector<HTMLInputElement>('.mixer-strip .output-fader');
  if (!fader) throw new Error('There is no fader.');
  fader.valueAsNumber = db;
  fader.dispatchEvent(new Event('input'));
}

/** The left output goes to half its level, and back. */
async function step(opened: Opened): Promise<number> {
  const isHalf = (sample: number) => Math.abs(sample - 0.5 * 10 ** (-6 / 20)) < 1e-3;
  const time = await opened.timeUntil(isHalf, () => opened.page.evaluate(moveFader, -6));
  await opened.page.evaluate(moveFader, 0);
  await wait(100);
  return time;
}

async function drawStep({ page }: Opened): Promise<number> {
  await page.evaluate(`globalThis.moveFader = ${moveFader}`);
  const time = await page.evaluate(() => pageTimeOf(() => globalThis.moveFader(-6)));
  await page.evaluate(moveFader, 0);
  return time;
}
declare global {
  function moveFader(db: number): void;
}

const asio = await open(holds(100), 'asio');
const one = await open(holds(100));
await showFigure({
  name: 'GO to the first sample, "asio" beside "wasapi-shared"',
  atMost: 1.5,
  runs: RUNS,
  measure: async () => (await go(asio)) / (await go(one)),
});
await asio.close();

const silent = Array.from({ length: 59 }, (_, at) => cue(`Silent ${at}`, { mixerSourceDb: -100 }));
const sixty = await open(allGroup('Sixty', silent));
await selectCue(sixty.page, 'Sixty');
await click(sixty, 'goBtn');
for (const opened of [sixty, one]) {
  await selectCue(opened.page, 'Song');
  await playSong(opened);
}
await showFigure({
  name: 'A step of a fader to the new level, 60 running cues beside one',
  atMost: 2,
  runs: RUNS,
  measure: async () => (await step(sixty)) / (await step(one)),
});
await sixty.close();

const many = await open(holds(5000));
await playSong(many);
await showFigure({
  name: 'The same to the task after the next frame, 5,000 cues beside 100',
  atMost: 2.5,
  runs: RUNS,
  measure: async () => (await drawStep(many)) / (await drawStep(one)),
});
await many.close();
await one.close();
