import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import type { Page } from 'playwright-core';
import type { RunningTavolen } from '../support/app';
import { captureSound, SAMPLE_RATE } from '../support/capture';
import { startChild } from '../support/child';
import { makeNumberedSound, NUMBER_FRAMES, numberOf } from '../support/numbered-sound';
import { allProcesses } from '../support/processes';
import { allGroup, selectCue, startWithShow, withoutStopQuestion } from '../support/steps';
import { until } from '../support/until';

/** A song that comes as files of their own, each on its own output. */
const STEMS = ['Voices', 'Band', 'Strings', 'Click'];
/** So long that they are fetched bit by bit. */
const SECONDS = 125;
const outputs = STEMS.map((_, stem) => stem + 1);
const rainOutput = outputs.length + 1;
const sound = captureSound(rainOutput);
let files: string[];
let app: RunningTavolen;
let page: Page;

before(async () => {
  files = await Promise.all(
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
  const rain = {
    number: '5',
    name: 'Rain',
    type: 'Audio',
    file: await makeNumberedSound('wav', 60),
  };
  const show = { cues: [{ ...rain, ...sound.routeTo(rainOutput) }, ...allGroup('Song', stems)] };
  [app, page] = await startWithShow(show, { args: sound.args, userData: withoutStopQuestion() });
});
after(() => app.close());

/**
 * Waits until all stems are heard, from this second of the song on when there is one, and compares
 * which frames of their files they play at that moment.
 */
async function assertTogether(from?: number): Promise<void> {
  const frames = await until(`the stems${from === undefined ? '' : ` at ${from} s`}`, () => {
    const heard = sound.latestOn(NUMBER_FRAMES, ...outputs).map(numberOf);
    const isThere = (frame: number | null) =>
      frame !== null && (from === undefined || Math.abs(frame / SAMPLE_RATE - from - 5) <= 5);
    return heard.every(isThere) && heard;
  });
  assert.deepEqual(
    frames,
    frames.map(() => frames[0]),
  );
}

test('the stems of a song begin on one frame', async () => {
  await selectCue(page, 'Song');
  await page.locator('#goBtn').click();
  await assertTogether();
});

async function pauseAndResume(): Promise<void> {
  await page.locator('#previewPauseBtn').click();
  await until('silence', () => sound.latestOn(1, ...outputs).every(([sample]) => sample === 0));
  await page.locator('#previewPlayBtn').click();
}

test('a cue that was started later keeps its distance to them over pauses', async () => {
  const framesApart = () =>
    until('both', () => {
      const [song = null, rain = null] = sound.latestOn(NUMBER_FRAMES, 1, rainOutput).map(numberOf);
      return song !== null && rain !== null && song - rain;
    });
  await selectCue(page, 'Rain');
  await page.locator('#goBtn').click();
  const expected = await framesApart();
  for (let pause = 0; pause < 3; pause += 1) {
    await pauseAndResume();
    assert.equal(await framesApart(), expected);
  }
  await page.locator('.running-cue-card', { hasText: 'Rain' }).locator('button').first().click();
  await selectCue(page, 'Song');
});

test('they stay on one frame over pauses and jumps, on a busy machine, too', async (t) => {
  for (let core = 0; core < 4; core += 1) {
    const busy = startChild('node', ['-e', 'for (;;);'], { stdio: 'ignore' });
    t.after(() => busy.kill());
  }
  const bar = await page.locator('.running-cue-track').first().boundingBox();
  assert.ok(bar);
  for (let round = 0; round < 10; round += 1) {
    await pauseAndResume();
    await assertTogether();

    const isPaused = round % 2 === 1;
    const share = 0.1 + 0.08 * ((7 * round) % 10);
    if (isPaused) await page.locator('#previewPauseBtn').click();
    await page.mouse.click(bar.x + share * bar.width, bar.y + bar.height / 2);
    if (isPaused) await page.locator('#previewPlayBtn').click();
    await assertTogether(share * SECONDS);
  }
});

test('one whose decoder has stood still is back on the frame of the others', async (t) => {
  await page.locator('#previewStopBtn').click();
  await selectCue(page, 'Song');
  await page.waitForFunction((count) => {
    const prepared: object = Reflect.get(globalThis, 'MorvaneNativeAudioPreparation');
    return Object.values(prepared).filter(({ state }) => state === 'ready').length === count;
  }, STEMS.length);

  const stopped = new Set<number>();
  const signal = (id: number, what: 'SIGSTOP' | 'SIGCONT') => {
    try {
      process.kill(id, what);
    } catch {
      // It has ended meanwhile.
    }
  };
  const goOn = () => {
    clearInterval(stopping);
    for (const id of stopped) signal(id, 'SIGCONT');
  };
  const stopping = setInterval(() => {
    for (const { id, command } of allProcesses()) {
      if (!command.includes(files[0] ?? '') || stopped.has(id)) continue;
      stopped.add(id);
      signal(id, 'SIGSTOP');
    }
  }, 50);
  t.after(goOn);

  await page.locator('#goBtn').click();
  await assertTogether();
  await until('the end of what was decoded', () => {
    const [first, ...others] = sound.latestOn(NUMBER_FRAMES, ...outputs);
    return first?.every((sample) => sample === 0) && others.every((heard) => numberOf(heard));
  });
  goOn();
  await assertTogether();
});
