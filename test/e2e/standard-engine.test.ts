import assert from 'node:assert/strict';
import { test } from 'node:test';
import { makeMedia } from '../support/media';
import { startSoundDevice } from '../support/sound-device';
import { selectCue, startWithShow } from '../support/steps';
import { soundServer } from '../support/systems';
import { until } from '../support/until';

const isSilent = (sample: number) => sample === 0;

test('each cue sounds on its output, at its level, from In to its end', soundServer, async (t) => {
  const device = await startSoundDevice();
  t.after(device.end);
  device.addOutput('foldback');
  const file = await makeMedia({ type: 'wav', seconds: 4, sound: ['steady'] });
  const film = await makeMedia({
    type: 'mp4',
    seconds: 2,
    sound: ['steady', 'steady'],
    picture: '#ff0000',
  });
  const half = { cueEditorMarkers: { in: 50, out: 100, markers: [] } };
  const cues = [
    { number: '1', name: 'First', type: 'Audio', file, mixerSourceDb: -6, ...half },
    { number: '2', type: 'Audio', file, durationSeconds: 4, audioOutput: 'foldback', ...half },
    { number: '3', type: 'Video', file: film, audioOutput: 'foldback' },
    { number: '4', type: 'Audio', file, durationSeconds: 4, audioOutput: 'sold', ...half },
  ];
  const outputProfiles = [
    { id: 'standard', name: 'Default', isDefault: true, systemDeviceId: 'default' },
    { id: 'foldback', name: 'Stage left', systemDevice: 'foldback', systemDeviceId: 'elsewhere' },
  ];
  const projectSettings = { audio: { engine: 'standard', outputProfiles } };
  const [app, page] = await startWithShow(
    { cues, projectSettings },
    { environment: device.environment },
  );
  t.after(app.close);
  const log = (text: string | RegExp) => page.locator('#drawer').getByText(text).waitFor();

  const recording = await device.record();
  await page.locator('#goBtn').click();
  await log('Cue 1 finished');
  // The last of it is still on its way when the player has ended.
  await until('silence after cue 1', () => recording.samples().subarray(-48_000).every(isSilent));
  const heard = recording.samples().filter((sample) => sample !== 0);
  const level = 0.5 * 10 ** (-6 / 20);
  // Left and right.
  const full = heard.filter((sample) => Math.abs(sample - level) < 0.001).length / 2 / 48_000;
  assert.ok(Math.abs(full - 2) < 0.2, `${full} s at full level`);

  const before = recording.samples().length;
  for (const cue of [2, 3]) {
    const foldback = await device.record('foldback');
    await page.locator('#goBtn').click();
    await log(`Cue ${cue} finished`);
    await until(
      `cue ${cue} on its output`,
      () => foldback.samples().filter((sample) => Math.abs(sample - 0.5) < 0.001).length > 48_000,
    );
  }
  await page.locator('#goBtn').click();
  await log(/Reselect the sold output/);
  const stray = recording.samples().subarray(before);
  const loud = stray.filter((sample) => !isSilent(sample)).length;
  assert.equal(loud, 0, `${loud} of ${stray.length} samples sounded on the default output.`);

  await device.restart();
  await until('the sound server', () =>
    page.evaluate(async () => (await PageBridge.getWasapiDevices()).playbackDevices.length === 1),
  );
  const after = await device.record();
  await selectCue(page, 'First');
  await page.locator('#goBtn').click();
  await until('the next GO', () => after.samples().some((sample) => sample !== 0));
});
