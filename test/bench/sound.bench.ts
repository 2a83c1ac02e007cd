/*
 * Writes a show of steady tones, plays its cues in the application and times them by the first
 * sample that reaches the recorded device. Most figures are ratios to another player or to a plain
 * GO, measured in the same run, so that they depend less on the machine. One recording and one
 * stopwatch last throughout, while `app` and `page` are replaced by `startAgain`. The order
 * matters: a cue started between two figures goes on through those that follow, and a restart ends
 * it.
 */
import { spawn } from 'node:child_process';
import { linkSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { type RunningTavolen, startTavolen } from '../support/app';
import { makeMedia } from '../support/media';
import { processesOf } from '../support/processes';
import { startSoundDevice } from '../support/sound-device';
import { allGroup, selectCue, withoutStopQuestion } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { showFigure } from './figures';
import { createStopwatch, isSilence, isSound } from './time-to-sound';

/** From the key to the loudspeaker, beside a player that is known to be quick. */

const RATE = 48_000;
const RUNS = 20;
/** After this the next cues are prepared. */
const PREPARED_MS = 1000;

/** 0.5 throughout, so that whatever is missing is silent. */
const steady = (type: string, seconds: number) =>
  makeMedia({ type, seconds, sound: ['steady', 'steady'] });
/**
 * The names follow the order of the calls.
 */
const [one, five, almostTwoMinutes, long, tenMinutes, twoHours, song] = await Promise.all([
  steady('wav', 1),
  steady('wav', 5),
  steady('wav', 110),
  steady('wav', 125),
  steady('flac', 600),
  steady('flac', 7200),
  steady('mp3', 180),
]);

const folder = temporaryFolder();
const show = path.join(folder, 'sound.tavl');
/** Under the same name it would be decoded once for all. */
const copies = (of: string, name: string, length: number) =>
  Array.from({ length }, (_, i) => {
    // Keeps the extension of the original. The hard link takes no further space for the sound.
    const file = path.join(folder, `${name} ${i + 1}${path.extname(of)}`);
    linkSync(of, file);
    return { name: `${name} ${i + 1}`, file };
  });
const songs = copies(almostTwoMinutes, 'Song', 76);
const stems = copies(song, 'Stem', 8);
/**
 * A file of its own, because `First`, `Second` and `Loop` share the original and could have it
 * decoded already.
 */
const sting = copies(one, 'Sting', 1)[0]?.file ?? '';
const cue = (name: string, file: string, durationSeconds: number, fields?: object) => ({
  id: name,
  number: name,
  name,
  type: 'Audio',
  file,
  durationSeconds,
  stopFadeEnabled: false,
  ...fields,
});
const loop = { loopEnabled: true, loopIn: '00:00.000' };
/**
 * 97 percent of 125 s is 121.25 s, so the turn comes after 3.75 s of playing.
 */
const nearTheEnd = { cueEditorMarkers: { in: 97, out: 100, markers: [] } };
writeFileSync(
  show,
  JSON.stringify({
    cues: [
      cue('Short', five, 5),
      cue('Long', almostTwoMinutes, 110),
      cue('Rain', tenMinutes, 600, { mixerSourceDb: -20 }),
      cue('First', one, 1, { autoFollow: true }),
      cue('Second', one, 1),
      cue('Sting', sting, 1, { startRules: { hotCueEnabled: true, hotCueKey: 'K' } }),
      cue('Loop', one, 1, loop),
      cue('Long loop', long, 125, { ...loop, ...nearTheEnd }),
      cue('Ten minutes', tenMinutes, 600),
      cue('Two hours', twoHours, 7200),
      ...allGroup(
        'Thirty',
        Array.from({ length: 30 }, (_, i) => cue(`Child ${i}`, five, 5)),
      ).map((row) => ({ ...row, stopFadeEnabled: false })),
      ...allGroup(
        'Stems',
        stems.map(({ name, file }) => cue(name, file, 180)),
      ).map((row) => ({ ...row, stopFadeEnabled: false })),
      ...songs.map(({ name, file }) => cue(name, file, 110)),
    ],
  }),
);

const device = await startSoundDevice();
const recording = await device.record();
const userData = withoutStopQuestion();

/**
 * Returns only when the show is loaded, as the helpers need its cues. The profile in `userData` is
 * the same at each start.
 */
async function start(soundThroughPage = false): Promise<[RunningTavolen, Page]> {
  const { environment } = device;
  const app = await startTavolen({ args: [show], environment, userData, soundThroughPage });
  const page = await app.page('workspace');
  await page.getByText('Show loaded').waitFor();
  return [app, page];
}
/**
 * Not constant: the helpers below read both at each call, and so reach the application that runs
 * at that time.
 */
let [app, page] = await start();

const timeUntil = createStopwatch(recording);
const click = (id: string) => page.evaluate((id) => document.getElementById(id)?.click(), id);

const select = (name: string) => selectCue(page, name);
const pressGo = () => page.keyboard.press('Space');

/** Milliseconds from the key to the first sample; the cue goes on. */
async function go(name: string): Promise<number> {
  await select(name);
  await wait(PREPARED_MS);
  return timeUntil(isSound, pressGo);
}

/** Has all that the cue starts ready before the key, however long that takes. */
async function goWhenReady(name: string): Promise<number> {
  await select(name);
  await wait(PREPARED_MS);
  // An empty list would count as ready too, so the fixed wait comes first and gives the
  // preparations time to appear.
  await page.waitForFunction(() => {
    const prepared: object = Reflect.get(globalThis, 'MorvaneNativeAudioPreparation');
    return Object.values(prepared).every(({ state }) => state === 'ready');
  });
  const time = await timeUntil(isSound, pressGo);
  await stop();
  return time;
}

/**
 * Serves as a measurement and as the cleaning up after one. The wait behind it keeps the next
 * measurement from hearing a rest of this sound.
 */
async function stop(): Promise<number> {
  const time = await timeUntil(isSilence, () => click('previewStopBtn'));
  await wait(300);
  return time;
}

async function goOnce(name: string): Promise<number> {
  const time = await go(name);
  await stop();
  return time;
}

/** The time that another program takes for the same. */
async function player(
  program: string,
  isIt: (sample: number) => boolean,
  ...args: string[]
): Promise<number> {
  // `ffplay` puts out its sound through SDL, which this variable sends to PulseAudio, where
  // `paplay` plays as well.
  const env = { ...process.env, ...device.environment, SDL_AUDIODRIVER: 'pulse' };
  let child: ReturnType<typeof spawn> | undefined;
  // Starting the process is part of the time, since it is started within the measurement.
  const time = await timeUntil(isIt, () => {
    child = spawn(program, args, { env, stdio: 'ignore' });
  });
  child?.kill('SIGKILL');
  await wait(300);
  return time;
}
const paplay = () => player('paplay', isSound, five);
const ffplay = () => player('ffplay', isSound, '-nodisp', '-autoexit', five);

/** The same while another cue plays, and `paplay` beside it. */
async function goOverSound(): Promise<number> {
  // `Rain` is 0.5 at -20 dB, which is 0.05, and stays below this. With `Short` on top it is 0.55
  // and goes beyond.
  const isLoud = (sample: number) => sample > 0.3;
  await select('Short');
  await wait(PREPARED_MS);
  const ours = await timeUntil(isLoud, pressGo);
  // `Short` has to be gone before `paplay` starts, or its 0.55 would already be loud. `Rain` goes
  // on, so the general Stop won't do here.
  await page.locator('.running-cue-card', { hasText: 'Short' }).getByRole('button').first().click();
  await wait(PREPARED_MS);
  const theirs = await player('paplay', isLoud, five);
  return ours / theirs;
}

/** Milliseconds of silence while the whole application stands still again and again. */
async function silenceInPauses(ms: number): Promise<number> {
  // Only the main process is halted; the recording belongs to this one and goes on.
  const main = processesOf(userData).find(({ command }) => command.includes('main/main.js'));
  if (!main) throw new Error('The application does not run.');
  const before = recording.samples().length;
  // Four halts in a run, each with a second to recover, so that one doesn't run into the next.
  for (let pause = 0; pause < 4; pause += 1) {
    process.kill(main.id, 'SIGSTOP');
    await wait(ms);
    process.kill(main.id, 'SIGCONT');
    await wait(1000);
  }
  // Needs a cue that sounds throughout, because silence is counted only between sounds.
  return holesSince(before).reduce((sum, hole) => sum + hole, 0);
}

/** Milliseconds of silence between the sounds since the recording had so many samples. */
function holesSince(first: number): number[] {
  const samples = recording.samples().subarray(first);
  const holes: number[] = [];
  let silentFrom = -1;
  let wasHeard = false;
  // Looks at the first channel only, in steps of one frame of two samples.
  for (let at = 0; at < samples.length; at += 2) {
    const isSilent = samples[at] === 0;
    // A hole opens at the first zero after a sound. Silence before the first sound is left out.
    if (isSilent && wasHeard && silentFrom < 0) silentFrom = at;
    if (isSilent) continue;
    // Closed by the next sound, so the silence after the last one never counts. 960 samples are
    // 480 frames, which is 10 ms.
    if (silentFrom >= 0) holes.push(((at - silentFrom) / 2 / RATE) * 1000);
    silentFrom = -1;
    wasHeard = true;
  }
  return holes;
}

/** The silence between the first two sounds of a cue that goes on by itself. */
async function hole(name: string, seconds: number): Promise<number> {
  // Noted before GO, so that the first sound is among the samples that are searched.
  const before = recording.samples().length;
  await go(name);
  // Counted from the first sound, as `go` returns then. It has to last beyond the end of the first
  // sound and into the second.
  await wait(seconds * 1000);
  await stop();
  // Without any hole the two sounds join, which is 0.
  return holesSince(before)[0] ?? 0;
}

/**
 * `Short` is heard already, so there is something to stop while the thirty are still on their way.
 */
async function stopWhileOthersStart(): Promise<number> {
  await go('Short');
  await select('Thirty');
  await click('goBtn');
  await wait(50);
  return stop();
}

async function startAgain(soundThroughPage?: boolean): Promise<void> {
  // The old application is closed first, as both use the same profile.
  await app.close();
  [app, page] = await start(soundThroughPage);
}

/**
 * Selects nothing: the key goes to whatever the show has ready after loading.
 */
async function firstGo(): Promise<number> {
  await startAgain();
  await wait(PREPARED_MS);
  const time = await timeUntil(isSound, pressGo);
  await stop();
  return time;
}

/** What the main process and its children hold, without the browser, in megabytes. */
function memory(): number {
  // Pss divides shared memory among the processes that use it, so the sum doesn't count it twice.
  // The processes that are left out are told by their arguments. 204,800 kB give 200.
  const held = processesOf(userData)
    .filter(({ command }) => !command.includes('--type=') && !command.includes('--user-data-dir'))
    .map(({ id }) => readFileSync(`/proc/${id}/smaps_rollup`, 'utf8').match(/Pss:\s+(\d+)/)?.[1])
    .reduce((sum, kilobytes) => sum + Number(kilobytes), 0);
  return held / 1024;
}

async function memoryWhilePlaying(name: string): Promise<number> {
  await go(name);
  await wait(15_000);
  // Read while the cue still plays, before Stop can release anything.
  const held = memory();
  await stop();
  return held;
}

/**
 * The cue is stopped before `paplay` starts, so that neither is heard in the other's time.
 */
const besidePaplay = async () => (await goOnce('Short')) / (await paplay());
await showFigure({
  name: 'GO of a prepared cue, beside paplay',
  atMost: 1,
  runs: RUNS,
  measure: besidePaplay,
});
await showFigure({
  name: 'A sting by its key, beside a GO of a prepared cue',
  atMost: 1.5,
  runs: RUNS,
  async measure() {
    // Far from the sting, which isn't one of the next cues.
    const byGo = await goOnce('Song 40');
    // Pressed with no preparing wait, as a sting comes unannounced.
    const byKey = await timeUntil(isSound, () => page.keyboard.press('k'));
    await stop();
    return byKey / byGo;
  },
});
// Left running on purpose: the next two figures need a sound underneath, and the restart after
// them ends it.
await go('Rain');
await showFigure({
  name: 'The same over a running one',
  atMost: 1,
  runs: RUNS,
  measure: goOverSound,
});
await showFigure({
  name: 'Silence while the application stands still for 150 ms',
  unit: 'ms',
  atMost: 0,
  runs: 3,
  measure: () => silenceInPauses(150),
});
// For the one figure that follows; the next restart goes back to the usual way.
await startAgain(true);
await showFigure({
  name: 'The same through the hidden page',
  atMost: 4,
  runs: RUNS,
  measure: besidePaplay,
});
await startAgain();
await showFigure({
  name: 'GO of 110 s, beside 5 s',
  atMost: 1.2,
  runs: RUNS,
  measure: async () => (await goOnce('Long')) / (await goOnce('Short')),
});
await showFigure({
  name: 'GO of eight stems, beside one of them',
  atMost: 1.5,
  // Both wait until everything is ready, so this compares the starts and not the decoding of eight
  // files with that of one.
  measure: async () => (await goWhenReady('Stems')) / (await goWhenReady('Stem 1')),
});
await showFigure({
  name: 'First GO after the start, beside ffplay',
  atMost: 1,
  runs: 5,
  // Restarts the application in each run, since only the first GO after a start counts.
  measure: async () => (await firstGo()) / (await ffplay()),
});
await showFigure({
  name: 'Silence between cues that follow each other, beside one GO',
  atMost: 1,
  // The first cue lasts 1 s, so 1.5 s reach into the one that follows.
  measure: async () => (await hole('First', 1.5)) / (await goOnce('Short')),
});
await showFigure({
  name: "Hole at a loop's turn, beside one GO",
  atMost: 0.5,
  measure: async () => (await hole('Loop', 1.5)) / (await goOnce('Short')),
});
await showFigure({
  name: "Hole at a long loop's turn, beside one GO",
  atMost: 1,
  // 4.5 s go beyond the turn at 3.75 s.
  measure: async () => (await hole('Long loop', 4.5)) / (await goOnce('Short')),
});
await showFigure({
  name: 'Stop while 30 cues start, beside Stop alone',
  atMost: 1.5,
  async measure() {
    // The busy Stop comes first and leaves silence, so that `Short` can be timed alone after it.
    const busy = await stopWhileOthersStart();
    await go('Short');
    return busy / (await stop());
  },
});
await showFigure({
  name: 'Memory while two hours play, beside ten minutes',
  atMost: 1.1,
  runs: 1,
  measure: async () =>
    (await memoryWhilePlaying('Two hours')) / (await memoryWhilePlaying('Ten minutes')),
});
// A fresh process, so that nothing held from the figures before is counted.
await startAgain();
await showFigure({
  name: 'Memory after 76 different songs of 110 s',
  unit: 'MB',
  atMost: 500,
  runs: 1,
  warm: true,
  async measure() {
    // Together 8360 s of sound. Held whole at eight bytes a frame that would be about 3.2 GB, so
    // the limit can't be kept without letting go of earlier songs.
    for (const { name } of songs) await goOnce(name);
    return memory();
  },
});

// The device goes last, as the application and the recording both use it.
await app.close();
await recording.end();
await device.end();
