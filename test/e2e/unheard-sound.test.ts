import assert from 'node:assert/strict';
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { captureSound } from '../support/capture';
import { makeMedia, makeNoise } from '../support/media';
import { selectCue, startWithShow } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';

const SECONDS = 20;

async function makeBroken(type: string): Promise<string> {
  const whole = readFileSync(await makeNoise(type, SECONDS));
  const file = path.join(temporaryFolder(), `broken.${type}`);
  writeFileSync(file, whole.subarray(0, whole.length / 10));
  return file;
}

function makeFilmOfShortSound(): Promise<string> {
  const encoding = ['-af', 'atrim=end=1'];
  return makeMedia({ type: 'mp4', seconds: 5, sound: ['noise'], picture: '#ff0000', encoding });
}

test('the log tells what of a cue is not heard', async (t) => {
  const capture = captureSound(2);
  const cue = (name: string, file: string, fields?: object) => ({
    number: name,
    name,
    type: 'Audio',
    file,
    durationSeconds: SECONDS,
    ...fields,
  });
  const fromIn = { cueEditorMarkers: { in: 1, out: 100, markers: [] } };
  const [app, page] = await startWithShow(
    {
      cues: [
        // With points a cue keeps the length that its file tells.
        cue('FLAC', await makeBroken('flac'), fromIn),
        cue('MP3', await makeBroken('mp3'), fromIn),
        { ...cue('Film', await makeFilmOfShortSound()), type: 'Video' },
        cue('Sides', await makeNoise('wav', 2), {
          mixerOutputRouting: [{ output: 7, leftSource: '1' }],
        }),
      ],
    },
    { args: capture.args },
  );
  t.after(app.close);
  const go = async (name: string) => {
    await selectCue(page, name);
    await page.locator('#goBtn').click();
  };

  // Its sound is over before the others begin, and nothing is wrong with it.
  await go('Film');
  for (const [name, text] of [
    ['FLAC', 'Cue FLAC ends early: its file breaks off.'],
    ['MP3', 'Cue MP3 ends early: its file breaks off.'],
    ['Sides', "Cue Sides: Output 7 doesn't exist, since"],
  ] as const) {
    await go(name);
    await page.locator('#drawer').getByText(text).waitFor();
  }
  assert.equal(await page.locator('#drawer').getByText('Cue Film ends early').count(), 0);
});
