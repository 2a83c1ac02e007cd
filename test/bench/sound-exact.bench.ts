/*
 * Starts the application once for each engine with the same cues, on one device that serves both.
 * `play` records a cue while a callback operates the page, and returns the stretches of the source
 * file that it finds in the recording. The figures come from where those stretches begin, how long
 * they are and what lies between them, turned into milliseconds. A stretch that is missing turns
 * into NaN on the way and not into a good result.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { makeNoise, secondsOf, soundOf } from '../support/media';
import { startSoundDevice } from '../support/sound-device';
import { allGroup, selectCue, startWithShow } from '../support/steps';
import { type Stretch, stretchesOf } from '../support/stretches';
import { showFigure } from './figures';

/**
 * Whether a device plays the very samples of the files, on both engines. Tests can't tell: beside
 * them no device keeps its pace.
 */

const FRAMES_A_MS = 48;
/**
 * A frame lasts 1/48 ms, about 0.0208, so this lets a difference of one frame pass and not one of
 * two.
 */
const ONE_FRAME_MS = 0.021;
const LONG_SECONDS = 130;
/** Pause, resume and seek fade for so long. */
const FADE_MS = 5;
/** So that their sum is the file. */
const ONE_OF_THIRTY_DB = -20 * Math.log10(30);
/** The browser decodes a little otherwise than `ffmpeg`. */
const TOLERANCE = { 'wasapi-shared': 0, standard: 1e-3 };

const short = await makeNoise('wav', 2);
const long = await Promise.all(
  ['wav', 'flac', 'mp3', 'ogg'].map(
    async (type) => [type, await makeNoise(type, LONG_SECONDS)] as const,
  ),
);

const cue = (name: string, file: string, fields?: object) => ({
  number: name,
  name,
  type: 'Audio',
  file,
  durationSeconds: secondsOf(file),
  stopFadeEnabled: false,
  ...fields,
});
/**
 * In at 50 percent: the short file starts at 1 s and the long ones at 65 s, which is the `length /
 * 2` that is expected below.
 */
const atHalf = { cueEditorMarkers: { in: 50, out: 100, markers: [] } };
const files = [['short', short] as const, ...long];
const cues = [
  cue('First', short, { autoFollow: true }),
  cue('Second', short, { autoFollow: true }),
  cue('Third', short),
  ...allGroup('Thirty', Array(30).fill(cue('One', short, { mixerSourceDb: ONE_OF_THIRTY_DB }))),
  ...files.flatMap(([name, file]) => [
    cue(name, file, atHalf),
    ...allGroup(`${name} in a group`, [cue(`Child ${name}`, file, atHalf)]),
  ]),
];

const device = await startSoundDevice();

for (const engine of ['wasapi-shared', 'standard'] as const) {
  const show = { cues, projectSettings: { audio: { engine } } };
  const [app, page] = await startWithShow(show, { environment: device.environment });

  /** What is heard of the file from GO until the operator is done. */
  async function play(
    name: string,
    file: string,
    operate: () => Promise<unknown>,
    tolerance = TOLERANCE[engine],
  ) {
    // The recording begins before GO, so that the first frame of the cue can't be missed.
    const recording = await device.record();
    await selectCue(page, name);
    await wait(1000);
    await page.locator('#goBtn').click();
    // The callback decides how long the cue plays; half a second more is recorded after it.
    await operate();
    await wait(500);
    await recording.end();
    // Compressed noise goes beyond the full level here and there, where not every device can follow.
    const [heard, source] = [recording.samples(), soundOf(file)].map((samples) =>
      samples.map((sample) => Math.max(-1, Math.min(1, sample))),
    ) as [Float32Array, Float32Array];
    return stretchesOf(heard, source, tolerance);
  }
  const figure = (name: string, atMost: number, measure: () => Promise<number>) =>
    showFigure({ name: `${name}, ${engine}`, unit: 'ms', atMost, runs: 1, warm: true, measure });

  await figure('Lost of three cues that follow each other', 0, async () => {
    const heard = await play('First', short, () => wait(7000));
    // Each cue should give 96,000 frames, which is 2000 ms, and the worst of the three counts. Any
    // other number of stretches means a break or a missing cue, and counts as all 6000 ms lost.
    return heard.length === 3 ? Math.max(...heard.map(({ frames }) => 2000 - msOf(frames))) : 6000;
  });
  // The browser's players don't start on one frame.
  if (engine !== 'standard') {
    await figure('Lost of the sum of thirty cues', 0, async () => {
      // Thirty scaled copies add up with rounding, so this is compared less strictly than a single
      // file.
      const [heard] = await play('Thirty', short, () => wait(2500), 1e-3);
      return 2000 - msOf(heard?.frames);
    });
  }
  for (const [type, file] of files) {
    const length = 1000 * secondsOf(file);
    // Within a compressed file the browser's player finds a place only roughly.
    const offMs = engine === 'standard' && /mp3|ogg/.test(type) ? 100 : ONE_FRAME_MS;
    for (const name of [type, `${type} in a group`]) {
      await figure(`Beside the In point: ${name}`, offMs, async () => {
        // Stopped after half a second, before even the short file, with one second left from its
        // In point, comes to its end.
        const [first] = await play(name, file, () => wait(500).then(() => stop(page)));
        return Math.abs(msOf(first?.sourceAt) - length / 2);
      });
    }
    // From its In point the short file has one second left, less than the 1.5 s that `pauseOnce`
    // takes.
    if (file === short) continue;
    await figure(`Lost or repeated by a pause: ${type}`, FADE_MS, async () => {
      const [before, behind] = await play(type, file, () => pauseOnce(page, type));
      // Where the sound ended before the pause against where it goes on. From 65.500 s to 65.503 s
      // is 3 ms lost; the other way round it would be 3 ms repeated.
      return Math.abs(msOf(behind?.sourceAt) - msOf(endOf(before)));
    });
    await figure(`Beside the place that was pressed: ${type}`, FADE_MS + offMs, async () => {
      let pressed = Number.NaN;
      const heard = await play(type, file, async () => {
        // Kept outside the callback, because `play` returns only the stretches.
        pressed = await pressProgressBar(page);
      });
      // The last stretch is the one after the jump. The bar stands for the whole file, not for the
      // part from In: 0.8 of 130 s is expected at 104 s.
      return Math.abs(msOf(heard.at(-1)?.sourceAt) - pressed * length);
    });
  }
  await app.close();
}
await device.end();

/**
 * The default turns a stretch that wasn't found into NaN, which goes through the sums that follow.
 */
function msOf(frames = Number.NaN): number {
  return frames / FRAMES_A_MS;
}

function endOf(stretch?: Stretch): number | undefined {
  return stretch && stretch.sourceAt + stretch.frames;
}

/** Whatever still runs. */
async function stop(page: Page): Promise<void> {
  // The event is sent straight to the element, without waiting for it to be visible or to stand
  // still.
  await page.locator('.running-cue-close').first().dispatchEvent('click');
}

async function pauseOnce(page: Page, name: string): Promise<void> {
  await selectCue(page, name);
  for (const button of ['#previewPauseBtn', '#previewPlayBtn']) {
    await wait(500);
    await page.locator(button).click();
  }
  await wait(500);
  await stop(page);
}

/** Answers where, from 0 to 1. */
async function pressProgressBar(page: Page): Promise<number> {
  await wait(500);
  const { x, y, width } = (await page.locator('.running-cue-track').boundingBox()) ?? {};
  if (!x || !y || !width) throw new Error('There is no progress bar.');
  // Only whole pixels are pressed, so the fraction that is returned is worked out again from the
  // pixel and isn't simply 0.8.
  const pressed = Math.round(x + 0.8 * width);
  await page.mouse.click(pressed, y + 2);
  // Leaves a second of sound behind the jump to be found in the recording.
  await wait(1000);
  await stop(page);
  return (pressed - x) / width;
}
