import assert from 'node:assert/strict';
import { test } from 'node:test';
import { makeMedia } from '../support/media';
import { startWithShow } from '../support/steps';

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
