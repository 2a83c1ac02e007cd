import assert from 'node:assert/strict';
import { chmodSync, existsSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { captureSound } from '../support/capture';
import { makeMedia, makeNoise, soundOf } from '../support/media';
import { startSoundDevice } from '../support/sound-device';
import {
  changeSettings,
  clickAndSee,
  leaveBy,
  openSettings,
  startWithShow,
  withoutStopQuestion,
} from '../support/steps';
import { stretchesOf } from '../support/stretches';
import { shellScripts, soundServer } from '../support/systems';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

const LOOPBACK = 'Tavolen Loopback';

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const logged = (page: Page, text: string) => page.locator('#drawer > *', { hasText: text });

test('a look at every page and engine, and OK, leave the running sound and the stored settings alone', async (t) => {
  const userData = temporaryFolder();
  const capture = captureSound(2);
  const file = await makeNoise('wav', 15, ['-c:a', 'pcm_f32le']);
  const cue = { type: 'Audio', name: 'Rain', file, durationSeconds: 15 };
  const [app, workspace] = await startWithShow({ cues: [cue] }, { userData, args: capture.args });
  t.after(app.close);
  await workspace.locator('.cue-name-text').click();
  await workspace.locator('#goBtn').click();
  await logged(workspace, 'Starting cue').waitFor({ state: 'attached' });

  const changedAt = () => statSync(path.join(userData, 'settings.json')).mtimeMs;
  const before = changedAt();
  const page = await openSettings(app, workspace, 'general');
  for (const entry of await page.locator('[data-page]').all()) await entry.click();
  await page.locator('[data-page="audio"]').click();
  for (const engine of ['Native ASIO', 'Native WASAPI']) {
    await page.getByLabel('Playback Engine').selectOption(engine);
  }
  await leaveBy(page, 'OK');
  assert.equal(changedAt(), before);

  const source = soundOf(file);
  await logged(workspace, 'finished').waitFor({ state: 'attached' });
  const stretches = stretchesOf(capture.heardOn(1, 2), source);
  assert.deepEqual(
    stretches.map(({ frames }) => frames),
    [source.length / 2],
  );
});

test('a cue is heard on its device, and another show brings its own', soundServer, async (t) => {
  const device = await startSoundDevice();
  t.after(device.end);
  const unplug = device.addOutput('hall');
  const file = await makeMedia({ type: 'wav', seconds: 60, sound: ['steady'] });
  const cue = { type: 'Audio', name: 'Rain', file, durationSeconds: 60, audioOutput: 'Output 1' };
  const start = { environment: device.environment, userData: withoutStopQuestion() };
  const [app, workspace] = await startWithShow({ cues: [cue] }, start);
  t.after(app.close);

  const page = await openSettings(app, workspace, 'audio');
  const status = page.locator('.signal-ready, .signal-problem');
  await clickAndSee(page.getByRole('button', { name: '+ Add' }).first());
  const hall = page.getByLabel('Device', { exact: true }).locator('option', { hasText: 'hall' });
  await page.getByLabel('Device', { exact: true }).selectOption(await hall.first().innerText());
  await status.getByText('Connected').waitFor();
  await changeSettings(workspace, () => press(page, 'Apply'));

  await workspace.locator('.cue-name-text').click();
  await workspace.locator('#goBtn').click();
  const recording = await device.record('hall');
  await until('the cue in the hall', () => recording.samples().some((sample) => sample !== 0));
  await recording.end();

  unplug();
  await status.getByText('Offline').waitFor();
  device.addOutput('hall');
  await status.getByText('Connected').waitFor();

  // The next letter must not give the new show's output the name that stands here.
  await page.getByLabel('Profile Name').focus();
  const other = path.join(temporaryFolder(), 'other.tavl');
  const profile = { id: 'default-output', name: 'Town hall', isDefault: true };
  const projectSettings = { audio: { outputProfiles: [profile] } };
  writeFileSync(other, JSON.stringify({ cues: [], projectSettings }));
  await app.secondStart([other]);
  await workspace.getByRole('dialog').getByRole('button').last().click();
  await page.locator('[data-profile="default-output"]', { hasText: 'Town hall' }).waitFor();
  await page.keyboard.press('x');
  await press(page, 'Apply');
  const { audio } = (await page.evaluate(async () => {
    const loaded = await PageBridge.loadSettings();
    return 'settings' in loaded ? loaded.settings : {};
  })) as { audio: { outputProfiles: { name: string }[] } };
  assert.deepEqual(
    audio.outputProfiles.map(({ name }) => name),
    ['Town hall'],
  );
});

test('a captured key and a learnt pad are GO at once, and a key that was taken away stays so', async (t) => {
  const userData = temporaryFolder();
  const show = { cues: Array.from({ length: 4 }, () => ({ type: 'Hold', duration: '10:00' })) };
  let [app, workspace] = await startWithShow(show, { userData });
  t.after(() => app.close());
  const starts = () => logged(workspace, 'Starting cue').count();

  let page = await openSettings(app, workspace, 'shortcuts');
  const key = () => page.locator('[data-shortcut="keyboard.go"]');
  const pad = page.locator('[data-shortcut="midi.go"]');
  await key().getByRole('button', { name: 'Capture' }).focus();
  await page.keyboard.down('Enter');
  await page.keyboard.down('Enter');
  await page.keyboard.up('Enter');
  await key().getByText('Press keys...').waitFor();
  await page.keyboard.press('k');
  await key().getByText('K', { exact: true }).waitFor();

  await page.getByLabel('Device', { exact: true }).selectOption(LOOPBACK);
  await pad.getByRole('button', { name: 'Capture' }).click();
  const strike = () =>
    page.evaluate((id) => PageBridge.midiSendMessage(id, [0x90, 61, 100]), LOOPBACK);
  await until('the learnt pad', async () => {
    await strike();
    return (await pad.innerText()).includes('Note 61');
  });
  await changeSettings(workspace, () => press(page, 'Apply'));

  await workspace.locator('.cue-row').first().click();
  await workspace.keyboard.press('k');
  await until('GO by the key', async () => (await starts()) === 1);
  await until('GO by the pad', async () => {
    await strike();
    // Right after it was learnt, a control has to rest.
    await workspace.waitForTimeout(300);
    return (await starts()) > 1;
  });

  // In the main window the next pad plays the show, whatever was left waiting here.
  const pause = page.locator('[data-shortcut="midi.pause"]');
  await pause.getByRole('button', { name: 'Capture' }).click();
  await pause.getByText('Move MIDI control').waitFor();
  await page.evaluate(() => window.dispatchEvent(new Event('blur')));
  await pause.getByText('Not assigned').waitFor();

  await key().getByRole('button', { name: 'Clear' }).click();
  await press(page, 'Apply');
  await until('the cleared key', async () => {
    const { shortcuts } = JSON.parse(readFileSync(path.join(userData, 'settings.json'), 'utf8'));
    return shortcuts.keyboard.go === '';
  });
  await app.close();
  [app, workspace] = await startWithShow(show, { userData });
  await workspace.locator('.cue-row').first().click();
  await workspace.keyboard.press(' ');
  await workspace.keyboard.press('k');
  page = await openSettings(app, workspace, 'shortcuts');
  await key().getByText('Not assigned').waitFor();
  assert.equal(await starts(), 0);
});

test('an update waits for the unsaved show, and may fail to start', shellScripts, async (t) => {
  const folder = temporaryFolder();
  const installer = path.join(folder, 'Tavolen Setup 9.1.exe');
  const started = path.join(folder, 'started');
  writeFileSync(installer, `#!/bin/sh\ntouch "${started}"\n`);
  const dialogs = [installer, installer, installer];
  const [app, workspace] = await startWithShow({ cues: [] }, { dialogs });
  t.after(app.close);
  await press(workspace, 'Hold');
  const page = await openSettings(app, workspace, 'general');
  const install = async () => {
    await press(page, 'Open Update Installer');
    await press(page, 'Install Update');
  };

  await install();
  const question = workspace.getByRole('dialog');
  await question.getByRole('button').first().click();
  await question.waitFor({ state: 'detached' });
  assert.equal(await page.getByRole('dialog').count(), 0);

  await install();
  const gone = workspace.waitForEvent('close');
  const close = question.getByRole('button').last();
  close.click().catch(() => {});
  await gone;
  await page
    .getByRole('dialog', { name: 'Unable to Launch Installer' })
    .getByText('OK', { exact: true })
    .click();
  assert.equal(existsSync(started), false);

  chmodSync(installer, 0o755);
  await install();
  assert.equal(await app.exited, 0);
  assert.ok(existsSync(started), 'The installer has not started.');
});
