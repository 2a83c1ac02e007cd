import { test } from 'node:test';
import { makeMedia } from '../support/media';
import { startSoundDevice } from '../support/sound-device';
import { startWithShow } from '../support/steps';
import { until } from '../support/until';

test('a cue whose sound device is unplugged runs on, and is heard once the device is back', async (t) => {
  const device = await startSoundDevice();
  t.after(device.end);
  const unplug = device.addOutput('hall');
  const file = await makeMedia({ type: 'wav', seconds: 60, sound: ['steady'] });
  const cue = { type: 'Audio', name: 'Rain', file, durationSeconds: 60, audioOutput: 'hall' };
  const { environment } = device;
  const [app, page] = await startWithShow({ cues: [cue] }, { environment });
  t.after(app.close);
  const log = (text: string) => page.locator('#drawer').getByText(text).waitFor();
  const isHeard = () =>
    page.evaluate(async () => ((await PageBridge.nativePlaybackStatus()).nativeMixPeak ?? 0) > 0);

  await page.locator('.cue-name-text').click();
  await page.locator('#goBtn').click();
  await until('the cue', isHeard);
  unplug();
  await log('Cues run on in silence: hall');
  device.addOutput('hall');
  await log('The sound device is back.');
  await until('the cue again', isHeard);
});
