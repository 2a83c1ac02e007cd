import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import type { Page } from 'playwright-core';
import type { RunningTavolen } from '../support/app';
import { captureSound } from '../support/capture';
import { makeNumberedSound, NUMBER_FRAMES, numberOf } from '../support/numbered-sound';
import { allGroup, selectCue, startWithShow } from '../support/steps';
import { until } from '../support/until';

/** A song that comes as files of their own, each on its own output. */
const STEMS = ['Voices', 'Band', 'Strings', 'Click'];
/** So long that they are fetched bit by bit. */
const SECONDS = 125;
const outputs = STEMS.map((_, stem) => stem + 1);
const sound = captureSound(outputs.length);
let app: RunningTavolen;
let page: Page;

before(async () => {
  const files = await Promise.all(
    STEMS.map((_, stem) => makeNumberedSound(stem % 2 === 0 ? 'wav' : 'flac', SECONDS)),
  );
  const stems = STEMS.map((name, stem) => ({
    number: `${stem + 1}`,
    name,
    type: 'Audio',
    file: files[stem],
    durationSeconds: SECONDS,
    stopFadeEnabled: false,
    ...sound.routeTo(stem + 1),
  }));
  [app, page] = await startWithShow({ cues: allGroup('Song', stems) }, { args: sound.args });
});
after(() => app.close());

/** The frame of its file that each stem plays at one moment, as soon as all are heard. */
function framesHeard(): Promise<number[]> {
  return until('all stems', () => {
    const frames = sound.latestOn(NUMBER_FRAMES, ...outputs).map(numberOf);
    return frames.every((frame) => frame !== null) && frames;
  });
}

const together = ([first]: readonly number[]) => outputs.map(() => first);

test('the stems of a song begin on one frame', async () => {
  await selectCue(page, 'Song');
  await page.locator('#goBtn').click();
  const frames = await framesHeard();
  assert.deepEqual(frames, together(frames));
});
