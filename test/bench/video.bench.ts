/** From the key to the screen, on a real window system, and how smoothly and in step it goes on. */
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import type { VideoZone } from '../../app/bridge/requests/video';
import { defaultVideoOutput, defaultVideoZone } from '../../app/morvane-core/settings/defaults';
import { startChild } from '../support/child';
import { makeFlashes, measureStep } from '../support/flash-and-beep';
import { makeMedia } from '../support/media';
import { startScreen } from '../support/screen';
import { startSoundDevice } from '../support/sound-device';
import { selectCue, startWithShow, withoutStopQuestion } from '../support/steps';
import { until } from '../support/until';
import { showFigure } from './figures';

const size = { width: 1920, height: 1080 };
const screen = await startScreen(size.width, size.height);
const device = await startSoundDevice();
/**
 * Programs started with this find both the test screen and the test sound device.
 */
const environment = { ...screen.environment, ...device.environment };
await screen.startWindowManager();

const white = await makeMedia({ type: 'mp4', seconds: 60, picture: '#ffffff', size });
const fast = await makeMedia({
  type: 'mp4',
  seconds: 30,
  picture: 'test',
  size,
  framesPerSecond: 60,
});
const slow = await makeMedia({
  type: 'mp4',
  seconds: 30,
  picture: 'test',
  size,
  framesPerSecond: 30,
});
const flashes = await makeFlashes(120);

/**
 * The top left corner of one quarter of the screen, counted row by row: 1 gives (960, 0) and 3
 * gives (960, 540).
 */
const quarter = (at: number) => ({ x: (at % 2) * 960, y: Math.floor(at / 2) * 540 });
/**
 * `more` is spread last, so it wins over the defaults: `quarter` moves the zones, the mesh variant
 * changes their geometry.
 */
const zones = (more: (at: number) => Partial<VideoZone>) =>
  [0, 1, 2, 3].map((at) => ({ ...defaultVideoZone(at), width: 960, height: 540, ...more(at) }));
/**
 * Sixteen points, row by row, as fractions of the whole screen. The 9 pixels for each row and
 * column slant the grid, so it is no plain rectangle. The last point of the last zone is (960 +
 * 930 + 27) / 1920 and (540 + 510 + 27) / 1080, both just below 1.
 */
const mesh = (at: number) =>
  [0, 1, 2, 3].flatMap((row) =>
    [0, 1, 2, 3].map((column) => ({
      x: (quarter(at).x + column * 310 + row * 9) / size.width,
      y: (quarter(at).y + row * 170 + column * 9) / size.height,
    })),
  );
const masks = [0, 1].map((at) => ({
  ...{ id: `mask-${at}`, name: '', x: 300 + at * 900, y: 300, width: 400, height: 400 },
  ...{ opacity: 100, visible: true, shape: 'star' as const, points: [], closed: true },
}));
/**
 * Only the first profile becomes the default. White, Flashes and Loop name no output; the other
 * two cues name theirs by id.
 */
const outputProfiles = [
  defaultVideoOutput(),
  { ...defaultVideoOutput(), id: 'rectangles', zones: zones(quarter) },
  {
    ...defaultVideoOutput(),
    id: 'meshes',
    masks,
    zones: zones((at) => ({ geometryMode: 'mesh4', meshPoints: mesh(at) })),
  },
].map((output, at) => ({ ...output, isDefault: at === 0 }));
/**
 * The fields in `more` replace those before them, such as the duration of 30 s.
 */
const cue = (name: string, file: string, more = {}) => ({
  ...{ id: name, number: name, name, type: 'Video', file, duration: '00:30' },
  ...more,
});
const cues = [
  cue('White', white, { duration: '01:00' }),
  cue('Flashes', flashes, { duration: '02:00' }),
  cue('Loop', flashes, { duration: '02:00', loopEnabled: true, loopIn: '00:02', loopOut: '00:04' }),
  cue('Rectangles', fast, { videoOutput: 'rectangles' }),
  cue('Meshes', slow, { videoOutput: 'meshes' }),
];
const [app, page] = await startWithShow(
  {
    cues,
    cuelists: [{ id: 'cl_1', name: 'Main', cues }],
    projectSettings: { video: { outputProfiles } },
  },
  { screen, environment: device.environment, userData: withoutStopQuestion() },
);

/** When the middle of the screen becomes light, by the system's clock. */
function light(): { at: Promise<number>; ready: Promise<void> } {
  // With 60 pictures a second, the recorder itself would add some 30 ms.
  const args = ['-v', 'quiet', '-f', 'x11grab', '-framerate', '240', '-video_size', '16x16'];
  const recorder = startChild(
    'ffmpeg',
    [...args, '-i', `${environment.DISPLAY}+900,700`, '-f', 'rawvideo', '-pix_fmt', 'gray', '-'],
    { env: { ...process.env, ...environment }, stdio: ['ignore', 'pipe', 'ignore'] },
  );
  // The executor below runs at once, so the real function is in place before any data can arrive.
  let isReady = () => {};
  const ready = new Promise<void>((resolve) => {
    isReady = resolve;
  });
  const at = new Promise<number>((resolve) => {
    recorder.stdout?.on('data', (frames: Buffer) => {
      // The first data shows that the recorder runs. A caller that acts only after `ready` keeps
      // the start of ffmpeg out of its figure.
      isReady();
      // The pictures are raw grey bytes, so the last byte of a chunk is the newest pixel in it.
      // Anything below 200 of 255 still counts as dark.
      if ((frames.at(-1) ?? 0) < 200) return;
      resolve(Date.now());
      recorder.kill();
    });
  });
  return { at, ready };
}

/**
 * The screen must be dark beforehand, or the first recorded picture would end the measurement.
 * White plays on afterwards, so the caller has to stop it.
 */
async function fromKeyToScreen(): Promise<number> {
  await page.locator('.cue-name-text').getByText('White', { exact: true }).dispatchEvent('click');
  const seen = light();
  await seen.ready;
  const pressed = Date.now();
  await screen.press('space');
  return (await seen.at) - pressed;
}

/**
 * Waits until the output pages are gone, so that what is measured next has to open its output
 * anew.
 */
async function stopAll(): Promise<void> {
  await screen.press('Escape');
  await until('the end of the outputs', () => !outputs().length);
  await wait(500);
}

const outputs = (): Page[] =>
  page
    .context()
    .pages()
    .filter((one) => one.url().includes('video-output'));

/** A plain video in the same window, from its address on. */
function bareVideo(
  output: Page,
  file: string,
  forMs: number,
): Promise<{ ms: number; fps: number }> {
  // `muted` lets the video play without a click by the user. With `forMs` at 0 only `ms` is of
  // use, and the divisor of at least 1 avoids a division by zero. The first `count()` adds one
  // before any callback: 300 callbacks in 5000 ms give 301 frames, or 60.2 a second.
  return output.evaluate(`(async () => {
    const video = document.createElement('video');
    Object.assign(video.style, { position: 'fixed', inset: 0, width: '100%', height: '100%' });
    document.body.append(video);
    const begun = performance.now();
    Object.assign(video, { muted: true, src: ${JSON.stringify(`file://${file}`)} });
    video.play();
    const ms = await new Promise((done) =>
      video.requestVideoFrameCallback(() => done(performance.now() - begun)),
    );
    let frames = 0;
    const count = () => { frames += 1; video.requestVideoFrameCallback(count); };
    count();
    await new Promise((done) => setTimeout(done, ${forMs}));
    video.remove();
    return { ms, fps: (frames * 1000) / ${Math.max(1, forMs)} };
  })()`);
}

await showFigure({
  name: 'First picture of the first GO, beside ffplay',
  atMost: 1.5,
  runs: 3,
  async measure() {
    // Tavolen goes first and is stopped before ffplay starts, because both are timed by the same
    // patch of screen turning light.
    const own = await fromKeyToScreen();
    await stopAll();
    const seen = light();
    await seen.ready;
    const begun = Date.now();
    const player = startChild('ffplay', ['-v', 'quiet', '-fs', '-an', white], {
      env: { ...process.env, ...environment },
      stdio: 'ignore',
    });
    const other = (await seen.at) - begun;
    // Asked to end while it starts, it now and then stays, and covers what is measured next.
    player.kill('SIGKILL');
    // Gives the window time to vanish, so the next run begins on a dark screen.
    await wait(500);
    return own / other;
  },
});

await showFigure({
  name: 'First picture on an open output, beside a bare video',
  atMost: 3,
  runs: 5,
  async measure() {
    // Only the first run has to open the output. Later runs find it open, with White still playing
    // from the run before.
    if (outputs().length === 0) await fromKeyToScreen();
    // Its end leaves the output open, and black.
    await page.locator('.running-cue-card button').first().dispatchEvent('click');
    await wait(500);
    const own = await fromKeyToScreen();
    const [output] = outputs();
    // The bare video is timed by its own frame callback and not by the screen, so the white
    // picture already shown doesn't disturb it. Without an output the figure is NaN.
    return output ? own / (await bareVideo(output, white, 0)).ms : Number.NaN;
  },
});
await stopAll();

// The limits are shares turned over: composed pictures must reach 70 % of the bare rate for the
// rectangles and 45 % for the meshes. A bare 60 beside a composed 45 gives 1.33, within 1.43.
for (const [name, file, atMost] of [
  ['Rectangles', fast, 1 / 0.7],
  ['Meshes', slow, 1 / 0.45],
] as const) {
  await showFigure({
    name: `Frames of a bare video for each composed one: ${name}`,
    atMost: Number(atMost.toFixed(2)),
    runs: 1,
    warm: true,
    async measure() {
      await selectCue(page, name).catch(() => {});
      await page.locator('.cue-name-text').getByText(name, { exact: true }).dispatchEvent('click');
      await screen.press('space');
      const output = await app.page('output');
      // Takes the original `send` before replacing it, and still passes each report on. The
      // promise settles with the first performance report; later ones change nothing.
      const composed = await output.evaluate<number>(`new Promise((done) => {
        const { send } = morvaneVideoIPC;
        morvaneVideoIPC.send = (channel, report) => {
          if (report.type === 'composition-performance') done(report.composedFps);
          send(channel, report);
        };
      })`);
      await stopAll();
      // The composed output is closed by now. Playing White opens one without zones of its own for
      // the bare video to lie on.
      await fromKeyToScreen();
      const [empty] = outputs();
      const bare = empty ? await bareVideo(empty, file, 5000) : { fps: Number.NaN };
      await stopAll();
      return bare.fps / composed;
    },
  });
}

/** The median distance, whichever comes first. */
async function stepNow(): Promise<number> {
  // Early and late count alike, so the sign is dropped before sorting: -12, 8 and 30 give 12. No
  // distances at all give NaN.
  const distances = (await measureStep(environment, 8)).map(Math.abs).sort((a, b) => a - b);
  return distances[Math.floor(distances.length / 2)] ?? Number.NaN;
}

// `prepare` runs between the start of the cue and the measurement. Loop reaches its out point
// after 4 s, and ten turns of 2 s follow; that makes 24 s, the 22 s here plus the 2 s waited after
// GO.
for (const [name, cueName, prepare] of [
  ['at the start', 'Flashes', async () => {}],
  [
    'after 10 pauses',
    'Flashes',
    async () => {
      // The key pauses and resumes in turn, so 20 presses make 10 pauses.
      for (let press = 0; press < 20; press += 1) {
        await screen.press('p');
        await wait(300);
      }
    },
  ],
  [
    'after 10 seeks',
    'Flashes',
    async () => {
      const track = page.locator('.running-cue-track');
      // The seeks go forward from 5 % to 32 % of the track, well before the end of the film.
      const { x = 0, width = 0 } = (await track.boundingBox()) ?? {};
      for (let seek = 0; seek < 10; seek += 1) {
        // The film covers the card.
        const clientX = x + width * (0.05 + 0.03 * seek);
        await track.dispatchEvent('pointerdown', { clientX, button: 0 });
        await wait(300);
      }
    },
  ],
  ['after 10 loop turns', 'Loop', () => wait(22_000)],
] as const) {
  await showFigure({
    name: `Distance of flash and beep ${name}`,
    unit: 'ms',
    atMost: 50,
    runs: 1,
    warm: true,
    async measure() {
      await page
        .locator('.cue-name-text')
        .getByText(cueName, { exact: true })
        .dispatchEvent('click');
      await screen.press('space');
      await wait(2000);
      await prepare();
      const distance = await stepNow();
      await stopAll();
      return distance;
    },
  });
}

// The app ends before the sound device and the screen that it uses.
await app.close();
await device.end();
await screen.end();
// Ends the process even if something still keeps the event loop busy.
process.exit();
