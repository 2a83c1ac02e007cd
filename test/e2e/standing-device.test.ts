import assert from 'node:assert/strict';
import { test } from 'node:test';
import { makeMedia } from '../support/media';
import { startSoundDevice } from '../support/sound-device';
import { selectCue, startWithShow } from '../support/steps';
import { soundServer } from '../support/systems';
import { until } from '../support/until';

const file = await makeMedia({ type: 'flac', seconds: 16, sound: ['steady', 'steady'] });

/** A device that has stood still for 2 to 2.5 s is given up: the cue runs on without it. */
const NEVER_GIVEN_UP_MS = 2000;

for (const [seconds, told] of [
  [1.5, []],
  [8, ['Cues run on in silence', 'The sound device is back']],
] as const) {
  test(
    `card and fade-out go by what is heard after a device stood still for ${seconds} s`,
    soundServer,
    async (t) => {
      const device = await startSoundDevice();
      t.after(device.end);
      const cue = {
        type: 'Audio',
        name: 'Rain',
        file,
        durationSeconds: 16,
        fadeOutEnabled: true,
        fadeOutTime: '3',
      };
      const [app, page] = await startWithShow({ cues: [cue] }, { environment: device.environment });
      t.after(app.close);
      const recording = await device.record();
      let heardAt = 0;
      recording.onSamples((samples) => {
        if (samples.some((sample) => sample !== 0)) heardAt = Date.now();
      });
      await selectCue(page, 'Rain');
      await page.locator('#goBtn').click();
      await until('the cue', () => heardAt > 0);
      const since = performance.now();
      device.standStill('stage', true);
      await page.waitForTimeout(1000 * seconds);
      const stoodStillAt = heardAt;
      device.standStill('stage', false);
      await until('the cue again', () => heardAt > stoodStillAt);
      const stoodMs = performance.now() - since;
      const end = await page.waitForFunction(
        () => document.querySelector('.running-cue-track') === null && Date.now(),
      );
      const apart = Number(await end.jsonValue()) - heardAt;
      assert.ok(Math.abs(apart) < 1000, `${apart} ms apart`);
      const log = await page.locator('#drawer').innerText();
      const news = /Cues run on in silence|The sound device is back/g;
      // On a busy machine it may stand still for longer than it was to.
      const isKnown = told.length > 0 || stoodMs < NEVER_GIVEN_UP_MS;
      if (isKnown) assert.deepEqual(log.match(news) ?? [], told);
    },
  );
}
