import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import type { Page } from 'playwright-core';
import type { RunningTavolen } from '../support/app';
import { dragGrip } from '../support/build-cues';
import { steepest } from '../support/capture';
import { makeMedia, makeNoise, soundOf } from '../support/media';
import { decodersOf } from '../support/processes';
import { type SoundDevice, startSoundDevice } from '../support/sound-device';
import { selectCue, startWithShow } from '../support/steps';
import { stretchesOf } from '../support/stretches';
import { soundServer } from '../support/systems';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

const RATE = 48_000;
const userData = temporaryFolder();
let device: SoundDevice;
let app: RunningTavolen;
let page: Page;
let source: Float32Array;

before(async () => {
  if (soundServer.skip) return;
  device = await startSoundDevice();
  const file = await makeNoise('wav', 20, ['-c:a', 'pcm_f32le']);
  source = soundOf(file);
  const markers = [{ percent: 30, loopCount: 2 }];
  const cueEditorMarkers = { in: 25, out: 40, markers };
  const cue = { id: '1', number: '1', name: 'One', type: 'Audio', file, durationSeconds: 20 };
  const options = { userData, environment: device.environment };
  const quiet = {
    id: '2',
    number: '2',
    name: 'Quiet',
    type: 'Audio',
    file: await makeMedia({ type: 'wav', seconds: 30, sound: ['steady'] }),
    durationSeconds: 30,
    mixerOutputRouting: [1, 2, 3, 4, 5, 6].map((output) => ({
      output,
      leftSource: output === 5 ? '1' : '0',
      rightSource: output === 6 ? '2' : '0',
      gainDb: -20,
    })),
    cueEditorGainEnvelope: { keyframes: [{ id: 'all', percent: 50, gainDb: 0 }] },
  };
  [app, page] = await startWithShow({ cues: [{ ...cue, cueEditorMarkers }, quiet] }, options);
  await selectCue(page, 'One');
  await page.getByRole('tab', { name: 'Cue Editor' }).click();
});
after(async () => {
  await app?.close();
  await device?.end();
});

test('the preview plays the frames that the show plays, and rests at In', soundServer, async () => {
  const recording = await device.record();
  const plays = page.getByRole('button', { name: 'Pause preview' }).waitFor();
  await page.getByRole('button', { name: 'Play preview' }).click();
  await plays;
  await page.getByRole('button', { name: 'Play preview' }).waitFor();
  const stretches = await until('its end on the device', () => {
    const found = stretchesOf(recording.samples(), source, 1e-6);
    const last = found.at(-1);
    return last && last.sourceAt + last.frames >= 7.99 * RATE && found;
  });
  await recording.end();
  assert.equal(stretches[0]?.sourceAt, 5 * RATE);
  // On a busy machine the browser itself leaves out a few hundredths of a second.
  const turns = stretches.slice(1).filter(({ sourceAt }, i) => {
    const before = stretches[i]?.sourceAt ?? 0;
    return sourceAt <= before;
  });
  const places = turns.map(({ sourceAt }) => (sourceAt / RATE).toFixed(1));
  assert.deepEqual(places, ['5.0', '5.0'], JSON.stringify(stretches));
  await dragGrip(page, 'in', 0.1);
  const leftOf = async (part: string) => (await page.locator(part).boundingBox())?.x ?? 0;
  const rests = (await leftOf('#cueEditorPlayhead')) - (await leftOf('#cueEditorWaveform'));
  const { width } = (await page.locator('#cueEditorWaveform').boundingBox()) ?? assert.fail();
  assert.ok(Math.abs(rests / width - 0.1) < 0.01, `The playhead rests at ${rests} of ${width}.`);
  await until('the end of its decoder', () => decodersOf(userData).length === 0);
});

test('the preview is as loud as its output, and ends with Stop All', soundServer, async () => {
  await selectCue(page, 'Quiet');
  const recording = await device.record();
  await page.getByRole('button', { name: 'Play preview' }).click();
  const isLevel = (level: number) => Math.abs((recording.samples().at(-1) ?? 0) - level) < 1e-4;
  await until('a tenth of the level', () => isLevel(0.05));
  for (const height of [0.7, 0.6]) {
    const before = recording.samples().length;
    await dragGrip(page, 'gain all', 0.5, height);
    await until('the level of the point', async () => {
      const title = await page.locator('.gain-point').getAttribute('title');
      return isLevel(0.05 * 10 ** (Number.parseFloat(title ?? '') / 20));
    });
    // On a busy machine the browser itself leaves out some sound.
    const left = recording
      .samples()
      .filter((sample, at) => at >= before && at % 2 === 0 && sample !== 0);
    assert.ok(steepest(left) < 0.001, `The drag to ${height} clicks: ${steepest(left)}`);
  }
  await page.keyboard.press('Escape');
  await until('silence', () => recording.samples().at(-1) === 0);
  await recording.end();
});
