/** The dress rehearsal and the premiere, between which nobody opens the show anew. */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { defaultVideoOutput } from '../../app/morvane-core/settings/defaults';
import { addCue } from '../support/build-cues';
import { captureSound } from '../support/capture';
import { addGroup } from '../support/gala';
import { makeMedia } from '../support/media';
import { middleOf } from '../support/pictures';
import { selectCue, startWithShow } from '../support/steps';
import { until } from '../support/until';

const capture = captureSound(2);
const displays = [
  { x: 0, y: 0, width: 1600, height: 1000 },
  { x: 1600, y: 0, width: 320, height: 180 },
];
const outputProfiles = [{ ...defaultVideoOutput(), display: 'Display 2' }];

/** What each GO leads to, where the files hold 0.5 throughout. */
const steps: [what: string, level: number, picture?: true][] = [
  ['the house music', 0.5],
  ['softer', 0.05],
  ['a speech, which lowers it by 12 dB', 0.5 + 0.05 * 10 ** (-12 / 20)],
  ['the speech is over', 0.05],
  ['the music goes, a desk that is not there is told, and the film begins', 0, true],
  ['the exit music', 0.5],
  ['the end', 0],
];

test('a show that was built and run is heard and seen like that when it is run again', async (t) => {
  const [app, page] = await startWithShow(
    { cues: [], projectSettings: { video: { outputProfiles } } },
    { args: capture.args, displays },
  );
  t.after(app.close);
  await build(page);
  await page.getByRole('button', { name: 'Show', exact: true }).click();

  async function run() {
    const noted: unknown[] = [];
    await selectCue(page, 'Playlist');
    for (const [what, level, picture] of steps) {
      await page.locator('#goBtn').click();
      await until(`${what}: ${level}`, () => Math.abs(capture.lastOn(1) - level) < 1e-6);
      if (picture) noted.push(await until(what, async () => redOn(await app.page('output'))));
      noted.push(capture.lastOn(1));
    }
    return noted;
  }
  const first = await run();
  assert.deepEqual(await run(), first);
});

async function build(page: Page): Promise<void> {
  const sound = ['steady', 'steady'] as const;
  const [song, film] = await Promise.all([
    makeMedia({ type: 'wav', seconds: 600, sound }),
    makeMedia({ type: 'mp4', seconds: 600, picture: '#ff0000' }),
  ]);
  const follows = { propContinue: 'Follow' };
  await addGroup(page, 'Playlist', 'Audio', [{ propFile: song }, { propFile: song }]);
  const music = await page.locator('#propNumber').inputValue();
  const act = (type: string, target: string, entries = {}) =>
    addCue(page, type, { propActionCueId: target, ...entries });
  await act('Fade', music, { propControlFadeTime: '0.5', propControlFadeDb: '-20' });
  await addCue(page, 'Audio', {
    propNumber: 'Speech',
    propFile: song,
    propAudioActionType: 'Duck Audio',
    propDuckLevelDb: '-12',
    propDuckTime: '0.2',
  });
  await act('Stop', 'Speech');
  await act('Fade', music, { propControlFadeTime: '0.5', propControlFadeDb: '-100', ...follows });
  await act('Stop', music, follows);
  await addCue(page, 'OSC', { propOscActionMessage: '/house/dark', ...follows });
  await addGroup(page, 'All', 'Audio', [{ propFile: song }]);
  await page.locator('#propArmed').uncheck();
  await addCue(page, 'Video', { propNumber: 'Film', propFile: film });
  await act('Stop', 'Film', follows);
  await addCue(page, 'Audio', { propNumber: 'Exit', propFile: song });
  await act('Stop', 'Exit');
}

/** The colour of the output, once the film is there. */
async function redOn(output: Page): Promise<number[] | null> {
  const [red = 0, ...others] = await middleOf(output);
  return red > 200 ? [red, ...others] : null;
}
