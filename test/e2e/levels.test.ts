import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { after, before, test } from 'node:test';
import type { Page } from 'playwright-core';
import type { RunningTavolen } from '../support/app';
import { captureSound, SAMPLE_RATE as RATE } from '../support/capture';
import { makeMedia } from '../support/media';
import { runMenu, startWithShow } from '../support/steps';
import { until } from '../support/until';

/** The files hold this throughout, so the capture shows the gain of each cue. */
const FULL = 0.5;

const sound = captureSound(6);
let app: RunningTavolen;
let page: Page;

before(async () => {
  const encoding = ['-c:a', 'pcm_f32le'];
  const [short, long] = await Promise.all(
    [4, 60].map((seconds) => makeMedia({ type: 'wav', seconds, sound: ['steady'], encoding })),
  );
  /** Each cue has an output of its own. */
  const cue = (output: number, name: string, fields: object) => ({
    id: name,
    number: `${output}`,
    name,
    type: 'Audio',
    ...sound.routeTo(output),
    ...fields,
  });
  const fade = { fadeInEnabled: true, fadeInTime: '1', fadeOutEnabled: true, fadeOutTime: '2' };
  const stopFade = { stopFadeEnabled: true, stopFadeTime: '1' };
  const cues = [
    cue(1, 'Fades', { file: short, ...fade }),
    cue(2, 'Stays', { file: long, ...stopFade, mixerSourceDb: -20 }),
    cue(3, 'Loud', { file: long, mixerSourceDb: -6 }),
    {
      number: '4',
      name: 'Soften',
      type: 'Fade',
      actionCueId: '3',
      fadeGainDb: -20,
      fadeGainTime: 1,
    },
    cue(4, 'Song', { file: long }),
    cue(5, 'Ends', { file: long, stopFadeEnabled: true, stopFadeTime: '2' }),
    cue(6, 'Rises', {
      file: short,
      cueEditorGainEnvelope: {
        keyframes: [
          { percent: 50, gainDb: -30 },
          { percent: 100, gainDb: 0 },
        ],
      },
      cueEditorMarkers: { in: 50, out: 100, markers: [] },
    }),
    {
      number: '7',
      name: 'Announcement',
      type: 'Audio',
      file: long,
      mixerSourceDb: -100,
      startRules: { audioAction: 'duck-audio', duckLevelDb: -12, duckTime: 3 },
    },
  ];
  [app, page] = await startWithShow({ cues }, { args: sound.args });
});
after(() => app.close());

async function go(name: string): Promise<void> {
  await page.locator('.cue-name-text').getByText(name, { exact: true }).click();
  await page.locator('#goBtn').click();
}

/** The gain of the cue on this output since it was first heard. */
function gains(output: number): Float32Array {
  const all = sound.heardOn(output).map((sample) => sample / FULL);
  return all.subarray(all.findIndex((gain) => gain > 0));
}

/** The greatest change from one sample to the next. */
function steepest(levels: Float32Array): number {
  return levels.reduce(
    (most, level, at) => Math.max(most, Math.abs(level - (levels[at - 1] ?? level))),
    0,
  );
}

test('a cue fades in with its first sound and out to silence at its end, evenly', async () => {
  await go('Fades');
  await page.getByText('Cue 1 finished').waitFor();
  const heard = gains(1).subarray(0, 4 * RATE);
  const reached = (gain: number) => heard.findIndex((one) => one >= gain) / RATE;
  // A page that gets no time for a moment catches up, evenly.
  const half = reached(0.75) - reached(0.25);
  assert.ok(Math.abs(half - 0.5) < 0.3, `${half} s for half of the fade-in`);
  for (const [second, gain] of [
    [1.5, 1],
    [2.5, 0.75],
    [3, 0.5],
    [3.5, 0.25],
    [3.99, 0],
  ] as const) {
    const found = heard[second * RATE] ?? 0;
    assert.ok(Math.abs(found - gain) < 0.1, `${found} at ${second} s`);
  }
  // A staircase of 25 ms would have steps of 0.0125 and more.
  assert.ok(steepest(heard) < 0.005, `steps of ${steepest(heard)}`);
});

test('what a Fade cue has softened is saved at its old level', async () => {
  await go('Loud');
  await until('the cue', () => gains(3).length > 0);
  await go('Soften');
  await until('a tenth of the level', () => Math.abs((gains(3).at(-1) ?? 0) - 0.1) < 1e-4);
  await runMenu(page, 'save');
  const [, file = ''] = (await page.getByText('Saved show to').innerText()).split('Saved show to ');
  const { cues } = JSON.parse(readFileSync(file, 'utf8'));
  assert.equal(cues.find(({ name }: { name: string }) => name === 'Loud').mixerSourceDb, -6);
});

test('an envelope shapes a cue from its first sample on, also from an In point', async () => {
  await go('Rises');
  await page.getByText('Cue 6 finished').waitFor();
  const heard = gains(6).subarray(0, 1.9 * RATE);
  const dbAt = (second: number) => 20 * Math.log10(heard[second * RATE] ?? 0);
  assert.ok(Math.abs(dbAt(0) + 30) < 0.01, `it began at ${dbAt(0)} dB`);
  for (const second of [0.5, 1, 1.5]) {
    const db = 15 * second - 30;
    assert.ok(Math.abs(dbAt(second) - db) < 3, `${dbAt(second)} dB at ${second} s, not ${db}`);
  }
  assert.ok(steepest(heard) < 0.005, `steps of ${steepest(heard)}`);
});

test('an announcement lowers songs evenly, also one that fades out, and none after Stop All', async () => {
  const level = (output: number) => gains(output).at(-1) ?? 0;
  await go('Song');
  await go('Ends');
  await until('both songs', () => level(4) === 1 && level(5) === 1);
  await go('Announcement');
  await until('the songs to go down', () => level(4) < 0.9);
  const card = page.locator('.running-cue-title', { hasText: 'Ends' }).locator('..');
  await card.getByRole('button').click();
  const lowered = 10 ** (-12 / 20);
  await until('-12 dB', () => Math.abs(level(4) - lowered) < 1e-4);
  await until('the end of the other song', () => level(5) === 0);
  for (const output of [4, 5])
    assert.ok(steepest(gains(output)) < 0.001, `${steepest(gains(output))}`);

  await page.locator('#previewStopBtn').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Stop' }).click();
  await until('silence', () => level(4) === 0);
  await go('Song');
  await until('the song at full level', () => level(4) === 1);
});

test('the master fader halves what is heard, and stopping fades as set', async () => {
  await go('Stays');
  await until('the cue', () => gains(2).length > RATE / 2);
  await page.locator('#masterVolumeFader').evaluate((fader: HTMLInputElement) => {
    fader.value = '-6';
    fader.dispatchEvent(new Event('input'));
  });
  const level = () => gains(2).at(-1) ?? 0;
  await until('half the level', () => Math.abs(level() - 0.1 * 10 ** (-6 / 20)) < 1e-4);
  const stoppedAt = gains(2).length;
  await page.locator('#previewStopBtn').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Stop' }).click();
  await until('silence', () => level() === 0);
  const fading = gains(2)
    .subarray(stoppedAt)
    .filter((gain) => gain > 0 && gain < 0.05);
  assert.ok(Math.abs(fading.length / RATE - 1) < 0.1, `${fading.length / RATE} s`);
  assert.ok(steepest(gains(2)) < 0.005);
});
