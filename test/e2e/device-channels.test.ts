/*
 * Plays four cues of the same noise, each routed to its own pair of a device with eight outputs,
 * and compares what the device recorded with the file, sample by sample. One GO starts them all,
 * since each cue is followed by the next.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { routeTo } from '../support/capture';
import { makeNoise, soundOf } from '../support/media';
import { startSoundDevice } from '../support/sound-device';
import { startWithShow } from '../support/steps';
import { stretchesOf } from '../support/stretches';
import { soundServer } from '../support/systems';
import { until } from '../support/until';

test('each cue sounds on its own pair of eight outputs, unchanged', soundServer, async (t) => {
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
  const source = soundOf(file);
  // The recording interleaves eight outputs, counted from 0 here and from 1 in the cues. For left
  // = 3, the positions 2 and 3 of every eight samples are kept.
  const heardOn = (left: number) =>
    recording.samples().filter((_, i) => [left - 1, left].includes(i % 8));
  // The last of it is still on its way when the cue has ended.
  await until('the last sound', () => {
    // The source holds two samples per frame, so half its length is the frame at which the last
    // stretch has to end.
    const last = stretchesOf(heardOn(7), source).at(-1);
    return last && last.sourceAt + last.frames === source.length / 2;
  });
  await recording.end();
  for (const left of pairs) {
    const heard = heardOn(left);
    // On a busy machine there are gaps, but no frame is missing.
    let next = 0;
    // Each stretch must begin in the source where the one before ended, so silence may lie between
    // them but nothing is skipped or repeated.
    for (const { sourceAt, frames } of stretchesOf(heard, source)) {
      assert.equal(sourceAt, next);
      next += frames;
    }
    assert.equal(next, source.length / 2);
    // One cue brings at most source.length samples that are not zero. More than that means a
    // second cue on this pair.
    const sounding = heard.filter((sample) => sample !== 0).length;
    assert.ok(sounding <= source.length, `outputs ${left} and ${left + 1} play other cues, too`);
  }
});
