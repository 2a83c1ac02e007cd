import assert from 'node:assert/strict';
import { copyFileSync } from 'node:fs';
import path from 'node:path';
import { after, before, test } from 'node:test';
import { makeMedia } from '../support/media';
import { type Recording, type SoundDevice, startSoundDevice } from '../support/sound-device';
import { startWithShow } from '../support/steps';
import { soundServer } from '../support/systems';
import { temporaryFolder } from '../support/temporary-folder';
import { until, untilEqual } from '../support/until';

const missing = path.join(temporaryFolder(), 'thunder.wav');
const AT_ONCE = 10;

let device: SoundDevice;
let sound: Recording;

before(async () => {
  if (soundServer.skip) return;
  device = await startSoundDevice();
  sound = await device.record();
});
after(() => device?.end());

/** The workspace with these cues, and nothing selected. */
function openShow(engine: string, cues: object[]) {
  const rows = cues.map((cue, row) => ({ id: `c${row}`, number: `${row + 1}`, ...cue }));
  const cuelists = [{ id: 'cl_1', name: 'Main', cues: rows }];
  return startWithShow(
    { cuelists, projectSettings: { audio: { engine } } },
    { environment: device.environment },
  );
}

/** Samples that aren't silent, from this one on. */
function loudSince(first: number): number {
  return sound
    .samples()
    .subarray(first)
    .filter((sample) => Math.abs(sample) > 0.001).length;
}

for (const engine of ['standard', 'wasapi-shared']) {
  test(`cues paused right after GO are silent, then play: ${engine}`, soundServer, async (t) => {
    const file = await makeMedia({ type: 'wav', seconds: 2, sound: [440, 660] });
    const cues = Array.from({ length: AT_ONCE }, () => ({ type: 'Audio', name: 'Bell', file }));
    const [app, page] = await openShow(engine, cues);
    t.after(app.close);

    // The last ones are still being readied.
    await page.evaluate(async (count) => {
      for (let cue = 0; cue < count; cue += 1) {
        document.getElementById('goBtn')?.click();
        await new Promise((next) => setTimeout(next, 20));
      }
      document.getElementById('previewPauseBtn')?.click();
    }, AT_ONCE);
    await until('the pause', () =>
      sound
        .samples()
        .subarray(-48_000)
        .every((sample) => sample === 0),
    );
    const paused = sound.samples().length;
    await page.waitForTimeout(1000);
    assert.equal(loudSince(paused), 0);

    await page.locator('#previewPlayBtn').click();
    await page
      .getByText(/^\[.*\] Cue \d+ finished$/)
      .nth(AT_ONCE - 1)
      .waitFor();
    assert.ok(loudSince(paused) > 48_000, `${loudSince(paused)} samples were heard`);
  });
}

test('a missing file or voice holds nothing up, and GO tries again', soundServer, async (t) => {
  const [app, page] = await openShow('standard', [
    { type: 'Audio', name: 'Thunder', file: missing },
    { type: 'TTS', name: 'Voice', text: 'Good evening', autoFollow: true },
    { type: 'Hold', name: 'Wait', duration: '00:01' },
  ]);
  t.after(app.close);
  const log = (text: string | RegExp) => page.locator('#drawer').getByText(text).waitFor();

  await page.locator('#goBtn').click();
  await log(/play error: thunder\.wav/);
  await page.locator('#goBtn').click();
  await log('Hold finished');

  copyFileSync(await makeMedia({ type: 'wav', seconds: 1, sound: [440] }), missing);
  await page.getByText('Thunder', { exact: true }).click();
  await page.locator('#goBtn').click();
  await log('Cue 1 finished');
});

test('cues follow each other after one GO, until Stop is pressed', soundServer, async (t) => {
  const file = await makeMedia({ type: 'wav', seconds: 1, sound: [440] });
  const [app, page] = await openShow('wasapi-shared', [
    { type: 'Hold', name: 'Wait', duration: '02:00', autoFollow: true },
    { type: 'Audio', name: 'Bell', file, duration: '00:01', autoFollow: true },
    { type: 'MIDI', name: 'Lights', midiProfileId: 'desk', autoFollow: true },
    { type: 'Audio', name: 'Rain', file, duration: '00:01' },
    { type: 'Hold', name: 'Break', duration: '02:00', autoFollow: true },
    { type: 'Hold', name: 'Never', duration: '00:01' },
  ]);
  t.after(app.close);
  const log = (text: string | RegExp) => page.locator('#drawer').getByText(text);
  const cards = page.locator('.running-cue-card');
  const next = page.locator('#v2NextCueLabel');
  await page.evaluate(async () => {
    const desk = { id: 'desk', name: 'Desk', enabled: true, send: true };
    const output = { outputId: 'Tavolen Loopback', outputName: 'Tavolen Loopback' };
    await PageBridge.saveSettings({ control: { midi: { profiles: [{ ...desk, ...output }] } } });
    PageBridge.onMidiMessage(({ data }) => document.body.append(`Heard ${data}`));
    await PageBridge.midiOpenInput('Tavolen Loopback');
  });

  await page.locator('#goBtn').click();
  await untilEqual(() => next.textContent(), '5 · Break');
  await cards.getByText(/^00:0[1-9]$/).waitFor();
  assert.match((await cards.textContent()) ?? '', /1 ·\s+Wait.*-01:/s);
  // A row comes between the two, and goes again.
  await page.getByText('Wait', { exact: true }).first().click();
  await page.locator('#addHoldBtn').click();
  await page.keyboard.press('Control+z');
  // To its last second.
  const { width = 0 } = (await cards.locator('.running-cue-track').boundingBox()) ?? {};
  await cards.locator('.running-cue-track').click({ position: { x: width - 2, y: 4 } });
  await log('Cue 4 finished').waitFor();
  await page.getByText('Heard 144,60,100').waitFor();
  for (const name of ['Bell', 'Lights', 'Rain']) {
    assert.equal(await log(new RegExp(`Starting cue \\d ${name}`)).count(), 1, name);
  }
  await page.getByText('No Active Cues').waitFor();

  await page.getByText('Break', { exact: true }).first().click();
  await page.locator('#goBtn').click();
  await cards.getByText('5 · Break').waitFor();
  await cards.getByRole('button').press('Enter');
  await page.getByText('No Active Cues').waitFor();
  assert.equal(await log(/Starting cue 6/).count(), 0);
});
