import assert from 'node:assert/strict';
import { test } from 'node:test';
import { makeMedia } from '../support/media';
import {
  DUMMY_OUTPUT,
  type Recording,
  type SoundDevice,
  startSoundDevice,
} from '../support/sound-device';
import { startWithShow } from '../support/steps';
import { soundServer } from '../support/systems';
import { until } from '../support/until';

test('without a sound device, too, a film stays until the one that follows is seen', async (t) => {
  const cues = await Promise.all(
    ['#00ff00', '#ff0000'].map(async (picture, at) => ({
      id: picture,
      number: `${at + 1}`,
      name: `Film ${at + 1}`,
      type: 'Video',
      file: await makeMedia({ type: 'mp4', seconds: 4, picture, sound: [440] }),
      duration: '00:04',
      autoFollow: at === 0,
    })),
  );
  const environment = { XDG_RUNTIME_DIR: '/nowhere', PULSE_SERVER: 'unix:/nowhere' };
  const [app, page] = await startWithShow({ cues }, { environment });
  t.after(app.close);
  await page.locator('.cue-name-text').first().click();
  await page.keyboard.press('Space');
  const output = await app.page('output', 'Display 1');
  await output.locator('#pictures > :not(.waits)').waitFor({ state: 'attached' });
  const gaps = await output.evaluateHandle(() => {
    const found: string[] = [];
    new MutationObserver(() => {
      if (!document.querySelector('#pictures > :not(.waits)')) found.push('black');
    }).observe(document.body, { childList: true, subtree: true, attributes: true });
    return found;
  });
  await page.getByText('Starting cue 2 Film 2').waitFor({ state: 'attached' });
  assert.deepEqual(await gaps.jsonValue(), []);
});

const cases: [
  what: string,
  begin: () => Promise<SoundDevice>,
  come: (device: SoundDevice) => unknown,
][] = [
  [
    'the first output is switched on',
    () => startSoundDevice(DUMMY_OUTPUT),
    (device) => device.addOutput('stage'),
  ],
  [
    'the sound server answers at last',
    async () => {
      const device = await startSoundDevice();
      await device.end();
      return device;
    },
    (device) => device.restart(),
  ],
];
for (const [what, begin, come] of cases) {
  test(
    `a song that has started without any output is heard once ${what}`,
    soundServer,
    async (t) => {
      const device = await begin();
      t.after(device.end);
      const file = await makeMedia({ type: 'flac', seconds: 600, sound: ['steady', 'steady'] });
      const cue = { type: 'Audio', name: 'Rain', file, durationSeconds: 600 };
      const [app, page] = await startWithShow({ cues: [cue] }, { environment: device.environment });
      t.after(app.close);
      const log = (text: string) => page.locator('#drawer').getByText(text).waitFor();
      await page.locator('.cue-name-text').click();
      await page.locator('#goBtn').click();
      await log('Cues run on in silence: No audio output device found.');
      await come(device);
      const stage: Recording = await device.record();
      await until('the song', () => stage.samples().at(-1) === 0.5);
      await log('The sound device is back.');
    },
  );
}
