import assert from 'node:assert/strict';
import { test } from 'node:test';
import { routeTo } from '../support/capture';
import { makeNoise, soundOf } from '../support/media';
import { startSoundDevice } from '../support/sound-device';
import { startWithShow } from '../support/steps';
import { stretchesOf } from '../support/stretches';

test("cues sound on their own pair of a device's eight outputs, sample for sample", async (t) => {
  const device = await startSoundDevice();
  t.after(device.end);
  device.addOutput('house', 8);
  const file = await makeNoise('wav', 1);
  const pairs = [1, 3, 5, 7];
  const cues = pairs.map((left) => ({
    number: `${left}`,
    type: 'Audio',
    file,
    durationSeconds: 1,
    audioOutput: 'house',
    autoFollow: true,
    ...routeTo(8, left, left + 1),
  }));
  const [app, page] = await startWithShow({ cues }, { environment: device.environment });
  t.after(app.close);

  const recording = await device.record('house');
  await page.locator('#goBtn').click();
  await page.locator('#drawer').getByText('Cue 7 finished').waitFor();
  await recording.end();
  const source = soundOf(file);
  const samples = recording.samples();
  for (const left of pairs) {
    const heard = samples.filter((_, i) => [left - 1, left].includes(i % 8));
    // On a busy machine there are gaps, but no frame is missing.
    let next = 0;
    for (const { sourceAt, frames } of stretchesOf(heard, source)) {
      assert.equal(sourceAt, next);
      next += frames;
    }
    assert.equal(next, source.length / 2);
    const sounding = heard.filter((sample) => sample !== 0).length;
    assert.ok(sounding <= source.length, `outputs ${left} and ${left + 1} play other cues, too`);
  }
});
