import assert from 'node:assert/strict';
import { test } from 'node:test';
import { captureSound, SAMPLE_RATE } from '../support/capture';
import { makeLongMedia, soundOf } from '../support/media';
import { allGroup, selectCue, startWithShow } from '../support/steps';
import { stretchesOf } from '../support/stretches';
import { until } from '../support/until';

/** Decoders of 16 bits round by what they have rounded before. */
const TOLERANCE = 1e-3;

test('long songs and films of every container are heard without a seam, also after a jump', async (t) => {
  const media = await makeLongMedia();
  const capture = captureSound(2 * media.length);
  const outputOf = (at: number) => [2 * at + 1, 2 * at + 2] as const;
  const children = media.map(({ name, file }, at) => ({
    number: `${at + 1}`,
    name,
    type: 'Audio',
    file,
    durationSeconds: 125,
    stopFadeEnabled: false,
    ...capture.routeTo(...outputOf(at)),
  }));
  const [app, page] = await startWithShow(
    { cues: allGroup('All', children) },
    { args: capture.args },
  );
  t.after(app.close);
  await selectCue(page, 'All');
  await page.locator('#goBtn').click();

  /** How many frames have been heard of each. */
  let heardFrames = media.map(() => 0);
  let countedFrames = 0;
  /** What is new of the recording is read once: it is large, and the sound needs the processor. */
  function countHeard(): void {
    const news = capture.heardSince(countedFrames, ...media.map((_, at) => outputOf(at)[0]));
    heardFrames = heardFrames.map(
      (frames, at) => frames + (news[at]?.filter((sample) => sample !== 0).length ?? 0),
    );
    countedFrames += news[0]?.length ?? 0;
  }
  /** Waits until each of them has been heard for so long, wherever it was then. */
  async function heardFor(seconds: number): Promise<void> {
    for (const [at, { name }] of media.entries()) {
      await until(`${seconds} s of ${name}`, async () => {
        if ((heardFrames[at] ?? 0) >= seconds * SAMPLE_RATE) return true;
        await page.waitForTimeout(500);
        countHeard();
        return false;
      });
    }
  }
  await heardFor(12);
  const bar = await page.locator('.running-cue-track').first().boundingBox();
  assert.ok(bar);
  await page.mouse.click(bar.x + 0.6 * bar.width, bar.y + bar.height / 2);
  await heardFor(16);
  // Or the recording would grow while it is read.
  await app.close();

  for (const [at, { name, file }] of media.entries()) {
    const heard = stretchesOf(capture.heardOn(...outputOf(at)), soundOf(file), TOLERANCE).filter(
      ({ frames }) => frames > SAMPLE_RATE / 10,
    );
    const jump = heard.findIndex(({ sourceAt }) => sourceAt > 60 * SAMPLE_RATE);
    for (const part of [heard.slice(0, jump), heard.slice(jump)]) {
      assert.ok(part.length > 0, name);
      for (const [i, { sourceAt, heardAt }] of part.entries()) {
        const before = part[i - 1];
        if (!before) continue;
        const apart = sourceAt - before.sourceAt - before.frames;
        // AAC fills gaps with noise, another one each time. On a busy machine there may be silence.
        const isInStep = apart === 0 || apart === heardAt - before.heardAt - before.frames;
        assert.ok(isInStep, `${name}: ${apart} frames at ${sourceAt}`);
      }
    }
    const seam = heard[jump - 1];
    assert.ok(seam && seam.sourceAt + seam.frames > 11 * SAMPLE_RATE, name);
  }
});
