/*
 * Presses GO and then Stop in 200 rounds, with a growing delay between them, over four kinds of
 * cue. A listener on the recording keeps the time of the latest sound, and each round compares it
 * with its own GO and Stop. Afterwards the same application is asked what preparations, held sound
 * and decoders are left, so those figures depend on the rounds having run first.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { makeNoise } from '../support/media';
import { decodersOf } from '../support/processes';
import { startSoundDevice } from '../support/sound-device';
import { allGroup, selectCue, startWithShow, withoutStopQuestion } from '../support/steps';
import { showFigure } from './figures';

/** GO and Stop, again and again and at every moment of a start, recorded from a device. */

const ROUNDS = 200;
/** By then the device has played what it was given before the Stop. */
const SILENT_AFTER_MS = 300;
const LISTEN_MS = 200;

async function cue(name: string, type: string, seconds: number) {
  const file = await makeNoise(type, seconds);
  return { number: name, name, type: 'Audio', file, durationSeconds: seconds };
}
const STARTS = ['WAV', 'MP3', 'Short', 'Thirty'];
/**
 * Without a fade at Stop, sound that goes on can't be a fade that is still running.
 */
const cues = [
  await cue('WAV', 'wav', 130),
  await cue('MP3', 'mp3', 130),
  await cue('Short', 'wav', 2),
  ...allGroup('Thirty', Array(30).fill(await cue('Child', 'flac', 130))),
].map((row) => ({ ...row, stopFadeEnabled: false }));

const device = await startSoundDevice();
const userData = withoutStopQuestion();
const [app, page] = await startWithShow({ cues }, { environment: device.environment, userData });
const recording = await device.record();
/**
 * The latest moment at which a block with any sound came in. The listener changes it while the
 * rounds wait.
 */
let heardAt = 0;
recording.onSamples((samples) => {
  if (samples.some((sample) => sample !== 0)) heardAt = performance.now();
});

async function stopsThatSoundOn(): Promise<number> {
  let heard = 0;
  let soundedOn = 0;
  // Eight rounds make a turn: the four starts at once, then the same four after a wait.
  for (let round = 0; round < ROUNDS; round += 1) {
    await selectCue(page, STARTS[round % STARTS.length] ?? '');
    // Every other time the cue is prepared.
    if (round % 8 >= 4) await wait(300);
    const goAt = performance.now();
    // Both clicks happen inside the page, so that the way between the processes doesn't add to the
    // delay. Round 10 stops after 1 ms, round 100 after 100 ms and round 199 after about 396 ms.
    await page.evaluate(
      async (moment) => {
        document.getElementById('goBtn')?.click();
        await new Promise((stop) => setTimeout(stop, moment));
        document.getElementById('previewStopBtn')?.click();
      },
      // Closest together where most happens.
      (round / 10) ** 2,
    );
    // Taken once the page has answered, so never before the click on Stop.
    const stopAt = performance.now();
    await wait(SILENT_AFTER_MS + LISTEN_MS);
    if (heardAt > goAt) heard += 1;
    if (heardAt > stopAt + SILENT_AFTER_MS) soundedOn += 1;
  }
  console.log(`${heard} of ${ROUNDS} starts came as far as to be heard.`);
  // If no start was ever heard, a count of 0 would prove nothing.
  return heard === 0 ? Number.NaN : soundedOn;
}

const count = (name: string, atMost: number, measure: () => Promise<number> | number) =>
  showFigure({ name, unit: '', atMost, runs: 1, warm: true, measure });

await count(`Of ${ROUNDS} stops, those after which sound went on`, 0, stopsThatSoundOn);
// Gives the application two seconds with a cue selected before its preparations are counted.
await selectCue(page, 'WAV');
await wait(2000);
const stats = await page.evaluate(() => PageBridge.getNativeAudioPreparationStats());
/**
 * A refused answer leaves both as NaN instead of a good 0.
 */
const { entryCount = Number.NaN, preparedBytes = Number.NaN } = stats.ok ? stats.result : {};
// The two cues that GO would play next hold ten seconds each.
await count('Preparations left', 2, () => entryCount);
// Eight bytes a frame and 48,000 frames a second: 7,680,000 bytes are 20 s.
await count('Seconds of sound left held', 20, () => preparedBytes / 8 / 48_000);
await count('Decoders left', 0, () => decodersOf(userData).length);

await app.close();
await recording.end();
await device.end();
