import assert from 'node:assert/strict';
import { test } from 'node:test';
import { makeMedia } from '../support/media';
import { type Recording, startSoundDevice } from '../support/sound-device';
import { selectCue, startWithShow } from '../support/steps';
import { soundServer } from '../support/systems';
import { until } from '../support/until';

const file = await makeMedia({ type: 'flac', seconds: 600, sound: ['steady', 'steady'] });
const isHeard = (recording: Recording) => recording.samples().at(-1) === 0.5;

for (const soundThroughPage of [false, true]) {
  const road = soundThroughPage ? 'the page' : 'the sound server';

  test(`through ${road}: a cue is heard again when its device is back`, soundServer, async (t) => {
    const device = await startSoundDevice();
    t.after(device.end);
    const { environment } = device;
    const unplug = device.addOutput('hall');
    const song = { type: 'Audio', file, durationSeconds: 600, audioOutput: 'hall' };
    const cues = ['Rain', 'Wind'].map((name, at) => ({ ...song, name, number: `${at + 1}` }));
    const [app, page] = await startWithShow({ cues }, { environment, soundThroughPage });
    t.after(app.close);
    const log = (text: string) => page.locator('#drawer').getByText(text).waitFor();
    const status = () => page.evaluate(() => PageBridge.nativePlaybackStatus());

    const stage = await device.record();
    const hall = await device.record('hall');
    await selectCue(page, 'Rain');
    await page.locator('#goBtn').click();
    await until('the cue', () => isHeard(hall));
    unplug();
    await log('Cues run on in silence: hall');
    assert.equal((await status()).started, false);
    await page.locator('.running-cue-card button').click();
    await page.locator('.running-cue-card').waitFor({ state: 'detached' });
    await page.locator('#goBtn').click();
    await log('Starting cue 2 Wind');
    device.addOutput('hall');
    const again = await device.record('hall');
    await log('The sound device is back.');
    await until('the cue again', () => isHeard(again));
    // The browser leaves it to the server where its sound goes meanwhile.
    if (soundThroughPage) return;
    const stray = stage.samples().filter((sample) => sample !== 0).length;
    assert.equal(stray, 0, `${stray} samples sounded on the default device.`);
  });
}
