/*
 * Drives the audio engine directly, without a show, with its sound going through a hidden page of
 * a real Chromium. Once the device is known one stream is opened, and all figures use it and one
 * recording. Voice 1 is what gets measured, and voices 2 to 64 are the load beside it. Each
 * measurement removes the voices that it loaded, so that the next begins with none. The gap count
 * belongs to the whole run, so its figure has to stand right behind the one that makes the load.
 */
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { createAudioEngine } from '../../app/morvane-native/audio';
import { newSharedSamples } from '../../app/morvane-native/shared-samples';
import { startChromium } from '../../app/platform/chromium';
import { startSoundDevice } from '../support/sound-device';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';
import { showFigure } from './figures';
import { createStopwatch } from './time-to-sound';

const RATE = 48_000;
const OTHERS = Array.from({ length: 63 }, (_, i) => `${2 + i}`);
const app = path.resolve(import.meta.dirname, '../../build/app');

const device = await startSoundDevice();
// Set in this process before Chromium and the engine start, since neither call is given the
// environment.
Object.assign(process.env, device.environment);
const desktop = await startChromium({
  profile: temporaryFolder(),
  displays: [{ x: 0, y: 0, width: 800, height: 600 }],
  permissionsOf: () => ['media', 'speaker-selection'],
});
const engine = createAudioEngine(path.join(app, 'morvane-native/audio/native/build/Release'));
const { stream, voices } = engine;
engine.connect({
  args: [],
  throughPage: true,
  onServerBack() {},
  openOutputPage: (beforePage) =>
    desktop.openHiddenPage({ page: path.join(app, 'sound-output/sound-output.html'), beforePage }),
});
await desktop.createWindow({
  title: 'Benchmark',
  page: path.join(app, 'start-window/start-window.html'),
  bounds: { x: 0, y: 0, width: 800, height: 600 },
  minSize: { width: 1, height: 1 },
  background: '#000000',
  zoomFactor: 1,
  runsShow: false,
  beforePage: () => '() => {}',
});
// The engine lists its endpoints only after a while, and the stream is opened once there is an
// output among them.
await until('the device', () => engine.endpoints().some(({ direction }) => direction === 'output'));
const recording = await device.record();
const timeUntil = createStopwatch(recording);
succeed(stream.open(''));
succeed(stream.start());

// Shared, so that loading it again and again costs nothing.
const sound = newSharedSamples(RATE * 60).fill(0.01);

await showFigure({
  name: 'Resume to the first sample, 63 other voices beside none',
  atMost: 1.5,
  runs: 15,
  async measure() {
    // Measured first, while no other voice is loaded; the ratio then shows what the 63 add.
    const alone = await resumeTime();
    // On the first output only, where 63 times 0.01 adds up to 0.63 and stays below full level.
    // The second output stays silent for `resumeTime`.
    for (const voice of OTHERS) load(voice, [1], []);
    voices.start(OTHERS);
    await wait(100);
    const together = await resumeTime();
    for (const voice of OTHERS) voices.remove(voice);
    return together / alone;
  },
});
await showFigure({
  name: 'Gaps so far, while 63 voices started again and again',
  unit: '',
  atMost: 0,
  runs: 1,
  // Counts what the runs above have left behind, and starts no voices itself.
  measure: () => engine.status().nativeGapCount ?? Number.NaN,
});
await showFigure({
  name: 'Resume to the first sample',
  unit: 'ms',
  atMost: 80,
  runs: 15,
  measure: resumeTime,
});
await showFigure({
  name: 'Gaps in 4 s while the main thread is blocked',
  unit: '',
  atMost: 0,
  runs: 3,
  async measure() {
    load('1', [1], [0, 1]);
    voices.start(['1']);
    await wait(500);
    const begin = recording.samples().length;
    // 18 times 200 ms blocked and 20 ms free make about 4 s.
    for (let block = 0; block < 18; block += 1) {
      const end = performance.now() + 200;
      while (performance.now() < end);
      // Without this pause the event loop would get no turn between the blocks.
      await wait(20);
    }
    await wait(100);
    const heard = recording.samples().subarray(begin);
    voices.remove('1');
    // Compares with the sample two places back, the one before on the same channel, so that a gap
    // counts where it begins and not for its length. 0.01, 0.01, 0, 0, 0, 0 gives 2, one for each
    // channel.
    return heard.filter((sample, i) => sample === 0 && heard[i - 2] !== 0).length;
  },
});

await engine.end();
await desktop.end();
await recording.end();
await device.end();

/** How long a voice on output 2 takes from its resumption to the device. */
async function resumeTime(): Promise<number> {
  load('1', [], [0, 1]);
  await wait(50);
  // Odd places are the second channel, so the other voices, on the first, can't end the
  // measurement.
  const isOnSecond = (sample: number, place: number) => place % 2 === 1 && sample !== 0;
  const time = await timeUntil(isOnSecond, () => succeed(voices.start(['1'])));
  voices.remove('1');
  // Lets the voice fade from the device, or its rest could be taken for the next start.
  await wait(100);
  return time;
}

function load(voice: string, left: number[], right: number[]): void {
  const pcm = { samples: sound, channels: 1 };
  succeed(voices.load(voice, pcm, { gain: 1, armed: true, from: 0, last: false }));
  succeed(voices.setLevels(voice, left, right));
}

/**
 * The engine answers with a reason or null. Throwing keeps a figure from being measured with a
 * voice that was refused.
 */
function succeed(refusal: string | null): void {
  if (refusal !== null) throw new Error(refusal);
}
