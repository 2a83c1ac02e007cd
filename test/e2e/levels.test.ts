/*
 * Plays cues into captured outputs and checks their loudness sample by sample: fades, envelopes,
 * ducking, the master fader and stopping. One application with one show serves all tests, and its
 * cues are told apart by the output they play on. The source sound is constant, so a captured
 * sample divided by its level is the gain at that moment. The tests start cues by name, wait for a
 * gain or a message, and then compare curves in decibels or as plain factors.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { after, before, test } from 'node:test';
import type { Page } from 'playwright-core';
import type { RunningTavolen } from '../support/app';
import { dragGrip } from '../support/build-cues';
import { captureSound, SAMPLE_RATE as RATE, steepest } from '../support/capture';
import { makeMedia } from '../support/media';
import { runMenu, selectCue, startWithShow } from '../support/steps';
import { until } from '../support/until';

/** The files hold this throughout, so the capture shows the gain of each cue. */
const FULL = 0.5;

const sound = captureSound(8);
let app: RunningTavolen;
let page: Page;

before(async () => {
  // Samples are stored as 32-bit floats, so that rounding in the file does not disturb comparisons
  // as fine as 1e-4.
  const encoding = ['-c:a', 'pcm_f32le'];
  const [short, steady] = await Promise.all(
    [8, 30].map((seconds) => makeMedia({ type: 'wav', seconds, sound: ['steady'], encoding })),
  );
  // They play until a test ends them, however long that takes.
  const endless = { file: steady, loopEnabled: true };
  /** Each cue has an output of its own. */
  const cue = (output: number, name: string, fields: object) => ({
    id: name,
    number: `${output}`,
    name,
    type: 'Audio',
    ...sound.routeTo(output),
    ...fields,
  });
  const fade = { fadeInEnabled: true, fadeInTime: '2', fadeOutEnabled: true, fadeOutTime: '4' };
  const stopFade = { stopFadeEnabled: true, stopFadeTime: '3' };
  const cues = [
    cue(1, 'Fades', { file: short, ...fade }),
    cue(2, 'Stays', { ...endless, ...stopFade, mixerSourceDb: -20 }),
    cue(3, 'Loud', { ...endless, mixerSourceDb: -6 }),
    {
      number: '4',
      name: 'Soften',
      type: 'Fade',
      actionCueId: '3',
      fadeGainDb: -20,
      fadeGainTime: 1,
    },
    cue(4, 'Song', endless),
    cue(5, 'Ends', { ...endless, stopFadeEnabled: true, stopFadeTime: '2' }),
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
    cue(7, 'Turns', {
      file: short,
      loopEnabled: true,
      cueEditorGainEnvelope: { keyframes: [{ gainDb: -40 }, { percent: 50, gainDb: 0 }] },
      cueEditorMarkers: { in: 25, out: 50, markers: [] },
    }),
    cue(8, 'Edited', {
      ...endless,
      cueEditorGainEnvelope: { keyframes: [{ id: 'all', percent: 50, gainDb: 0 }] },
    }),
    {
      number: '9',
      name: 'Announcement',
      type: 'Audio',
      ...endless,
      mixerSourceDb: -100,
      startRules: { audioAction: 'duck-audio', duckLevelDb: -12, duckTime: 3 },
    },
  ];
  [app, page] = await startWithShow({ cues }, { args: sound.args });
});
after(() => app.close());

/**
 * The name is what identifies a cue here, since Soften and Song both carry the number 4.
 */
async function go(name: string): Promise<void> {
  await page.locator('.cue-name-text').getByText(name, { exact: true }).click();
  await page.locator('#goBtn').click();
}

/** The gain of the cue on this output since it was first heard. */
function gains(output: number): Float32Array {
  // The index 0 is the first sample above silence, so a time in seconds times the rate finds its
  // sample. If nothing was heard, findIndex gives -1 and just the last sample remains, which is
  // why callers wait for sound or a finished cue first.
  const all = sound.heardOn(output).map((sample) => sample / FULL);
  return all.subarray(all.findIndex((gain) => gain > 0));
}

/** Answers later how long the page had to wait for its time in between, in seconds. */
async function noteWaits(): Promise<() => Promise<number>> {
  // The handle keeps the object alive in the page, where the timer goes on updating it between the
  // two calls.
  const waits = await page.evaluateHandle(() => {
    const noted = { longest: 0, last: performance.now(), timer: 0 };
    noted.timer = window.setInterval(() => {
      const now = performance.now();
      // An undisturbed page ticks about every 20 ms. A larger gap shows that its thread was busy,
      // and the tests widen their tolerance by the longest one.
      noted.longest = Math.max(noted.longest, now - noted.last);
      noted.last = now;
    }, 20);
    return noted;
  });
  return () =>
    waits.evaluate(({ longest, timer }) => {
      clearInterval(timer);
      return longest / 1000;
    });
}

/** The gain that it has now. */
const gainNow = (output: number) => sound.lastOn(output) / FULL;

function isAbout(db: number, wanted: number, what: string, tolerance = 0.05): void {
  assert.ok(Math.abs(db - wanted) < tolerance, `${what}: ${db} dB, not ${wanted}`);
}

test('a cue fades in with its first sound and out to silence at its end, evenly', async () => {
  const longestWait = await noteWaits();
  await go('Fades');
  await page.getByText('Cue 1 finished').waitFor();
  const heard = gains(1).subarray(0, 8 * RATE);
  // A page that gets no time for a moment catches up, evenly. Then the first sound is late, too.
  const late = 0.2 + (await longestWait());
  const fadeIn = (second: number) => Math.min(1, Math.max(0, second / 2));
  // The fade out takes the last 4 of 8 seconds: full until second 4, half at 6 and nothing at 8.
  const fadeOut = (second: number) => Math.min(1, Math.max(0, (8 - second) / 4));
  for (const second of [0.5, 1, 1.5, 3, 5, 6, 7, 7.99]) {
    const line = second < 3 ? fadeIn : fadeOut;
    const found = heard[second * RATE] ?? 0;
    // The line is evaluated a little earlier and a little later. With 0.2 s of lateness, second 1
    // allows 0.4 to 0.6. A falling line gives the larger value first, hence the sorting.
    const allowed = [line(second - late), line(second + late)].sort((one, other) => one - other);
    const [least = 0, most = 0] = allowed;
    assert.ok(found >= least && found <= most, `${found} at ${second} s, not ${allowed}`);
  }
  // A staircase of 25 ms would have steps of 0.0125 and more. A late one is cut off by the end.
  const steps = steepest(heard.subarray(0, (8 - late) * RATE));
  assert.ok(steps < 0.005, `steps of ${steps}`);
});

test('what a Fade cue has softened is saved at its old level', async () => {
  await go('Loud');
  await until('the cue', () => gainNow(3) > 0);
  await go('Soften');
  // The Fade cue sets -20 dB as the level itself, a factor of 0.1. Added to the -6 dB of the cue
  // it would come to about 0.05.
  await until('a tenth of the level', () => Math.abs(gainNow(3) - 0.1) < 1e-4);
  await runMenu(page, 'save');
  const [, file = ''] = (await page.getByText('Saved show to').innerText()).split('Saved show to ');
  const { cues } = JSON.parse(readFileSync(file, 'utf8'));
  // The file must hold the level that was set for the cue, though it sounds at -20 dB while it is
  // saved.
  assert.equal(cues.find(({ name }: { name: string }) => name === 'Loud').mixerSourceDb, -6);
});

test('an envelope shapes a cue from its first sample on, also from an In point', async () => {
  await go('Rises');
  await page.getByText('Cue 6 finished').waitFor();
  // The In point at 50 percent leaves 4 of the 8 seconds. Stopping at 3.8 keeps the end of the
  // sound out of the measurement.
  const heard = gains(6).subarray(0, 3.8 * RATE);
  const dbAt = (second: number) => 20 * Math.log10(heard[second * RATE] ?? 0);
  assert.ok(Math.abs(dbAt(0) + 30) < 0.01, `it began at ${dbAt(0)} dB`);
  // The line climbs 30 dB in these 4 seconds, or 7.5 dB a second: -22.5 after one, -15 after two
  // and -7.5 after three.
  for (const second of [1, 2, 3]) isAbout(dbAt(second), 7.5 * second - 30, `at ${second} s`);
  assert.ok(steepest(heard) < 0.005, `steps of ${steepest(heard)}`);
});

test('an envelope stays with its places through turns and jumps, and an edit is heard without a click', async () => {
  await go('Turns');
  // The callback returns false until there is enough sound and then the samples, which become the
  // result. A turn lasts 2 seconds, so 4.1 reach into the third.
  const turning = await until('the third turn', () => {
    const heard = gains(7);
    return heard.length > 4.1 * RATE && heard;
  });
  const dbAt = (heard: Float32Array, second: number) => 20 * Math.log10(heard[second * RATE] ?? 0);
  for (const second of [0, 1, 2, 3, 4]) {
    // The envelope rises from -40 to 0 dB over the first half of the file. Playing from 25 to 50
    // percent, each turn begins at -20 dB and has reached -10 after one second.
    isAbout(dbAt(turning, second), second % 2 === 0 ? -20 : -10, `at ${second} s`);
  }

  const card = page.locator('.running-cue-card', { hasText: 'Turns' });
  await page.getByRole('button', { name: 'Pause', exact: true }).click();
  await until('the pause', () => gainNow(7) === 0);
  // Marks how much was recorded before the jump, so that the search for the first sound afterwards
  // cannot find the old one.
  const pausedAt = gains(7).length;
  const track = (await card.locator('.running-cue-track').boundingBox()) ?? assert.fail('No bar');
  // 45 percent of the 8 seconds is 3.6 s, which lies between the In and Out points at 2 and 4 s.
  await page.mouse.click(track.x + 0.45 * track.width, track.y + 2);
  await selectCue(page, 'Turns');
  await page.getByRole('button', { name: 'Play selected cue', exact: true }).click();
  const resumed = await until('the new place', () => {
    const heard = gains(7).subarray(pausedAt);
    const from = heard.findIndex((gain) => gain > 0);
    // The 0.3 seconds make sure that the later of the two samples compared below, at 0.21 s, has
    // been recorded.
    return from >= 0 && heard.length > from + 0.3 * RATE && heard.subarray(from);
  });
  // The card counts the whole file, of which the line has risen by nine tenths there.
  isAbout(dbAt(resumed, 0.01), -4, 'behind the jump', 0.7);
  // The envelope gains 10 dB a second, so 0.2 s bring 2 dB. As a difference this does not depend
  // on the exact pixel that was clicked, and the usual narrow tolerance is enough.
  isAbout(dbAt(resumed, 0.21) - dbAt(resumed, 0.01), 2, 'from there on');
  await card.locator('.running-cue-close').click();

  await go('Edited');
  await until('the cue', () => gainNow(8) === 1);
  await selectCue(page, 'Edited');
  await page.getByRole('tab', { name: 'Cue Editor' }).click();
  await dragGrip(page, 'gain all', 0.5, 0.6);
  await until('the level of the point', async () => {
    const title = await page.locator('.gain-point').getAttribute('title');
    const wanted = 10 ** (Number.parseFloat(title ?? '') / 20);
    // The wanted level comes from the title of the point, so it does not matter where exactly the
    // drag ended. Without the limit of 0.9, the old 0 dB would match the old gain of 1 and the
    // wait would end before the edit.
    return wanted < 0.9 && Math.abs(gainNow(8) - wanted) < 1e-4;
  });
  assert.ok(steepest(gains(8)) < 0.005, `steps of ${steepest(gains(8))}`);
});

test('an announcement lowers songs evenly, also one that fades out, and none after Stop All', async () => {
  await go('Song');
  await go('Ends');
  await until('both songs', () => gainNow(4) === 1 && gainNow(5) === 1);
  await go('Announcement');
  // The other song is stopped only once the lowering has begun, so that its own fade out and the
  // ducking overlap.
  await until('the songs to go down', () => gainNow(4) < 0.9);
  const card = page.locator('.running-cue-title', { hasText: 'Ends' }).locator('..');
  await card.getByRole('button').click();
  // About 0.251, the factor for the duck level of -12 dB.
  const lowered = 10 ** (-12 / 20);
  await until('-12 dB', () => Math.abs(gainNow(4) - lowered) < 1e-4);
  await until('the end of the other song', () => gainNow(5) === 0);
  for (const output of [4, 5])
    assert.ok(steepest(gains(output)) < 0.001, `${steepest(gains(output))}`);

  await page.locator('#previewStopBtn').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Stop' }).click();
  await until('silence', () => gainNow(4) === 0);
  // Started earlier, the song would begin anew beside that.
  await page.locator('#drawer', { hasText: 'Stopped all cues' }).waitFor({ state: 'attached' });
  await go('Song');
  // A gain of exactly 1 shows that nothing of the lowering is left after the announcement was
  // stopped.
  await until('the song at full level', () => gainNow(4) === 1);
});

test('the master fader halves what is heard, and stopping fades as set', async () => {
  await go('Stays');
  await until('the cue', () => gainNow(2) > 0);
  // Setting the value from a script fires no event, so the input event is sent by hand.
  await page.locator('#masterVolumeFader').evaluate((fader: HTMLInputElement) => {
    fader.value = '-6';
    fader.dispatchEvent(new Event('input'));
  });
  const level = () => gainNow(2);
  // The cue plays at -20 dB, a factor of 0.1, and the master at -6 dB makes about 0.0501 of it.
  await until('half the level', () => Math.abs(level() - 0.1 * 10 ** (-6 / 20)) < 1e-4);
  const stoppedAt = gains(2).length;
  const longestWait = await noteWaits();
  await page.locator('#previewStopBtn').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Stop' }).click();
  await until('silence', () => level() === 0);
  // The steady level of about 0.0501 and silence are both filtered out, so what is counted is the
  // fade itself. Divided by the rate, it should come to the 3 seconds set for the cue.
  const fading = gains(2)
    .subarray(stoppedAt)
    .filter((gain) => gain > 0 && gain < 0.05);
  const off = Math.abs(fading.length / RATE - 3);
  assert.ok(off < 0.3 + (await longestWait()), `${fading.length / RATE} s`);
  assert.ok(steepest(gains(2)) < 0.005, `steps of ${steepest(gains(2))}`);
});
