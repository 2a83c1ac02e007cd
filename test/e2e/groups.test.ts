/*
 * Plays groups of cues in one application and judges them by the sound captured on eight outputs,
 * down to single frames. Each child is routed to an output of its own, so a test can tell which
 * child sounded, when and how often. The log in the drawer tells when a cue or group is over, and
 * only then are the outputs read. The tests share the capture, and each looks at the outputs of
 * its own group alone.
 */
import assert from 'node:assert/strict';
import { copyFileSync } from 'node:fs';
import path from 'node:path';
import { after, before, test } from 'node:test';
import type { Page } from 'playwright-core';
import type { RunningTavolen } from '../support/app';
import { captureSound, SAMPLE_RATE as RATE } from '../support/capture';
import { makeMedia } from '../support/media';
import { startWithShow } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

const sound = captureSound(8);
/**
 * Nothing exists at this path until the playlist test copies a sound there.
 */
const missing = path.join(temporaryFolder(), 'thunder.wav');
/** Long enough to be stopped on a busy machine before it ends. */
const STOPPED_SECONDS = 10;
let app: RunningTavolen;
let page: Page;

before(async () => {
  const tone = (seconds: number) =>
    makeMedia({ type: 'wav', seconds, sound: ['steady'], encoding: ['-c:a', 'pcm_f32le'] });
  const [short, long, stopped] = await Promise.all([tone(1), tone(1.5), tone(STOPPED_SECONDS)]);
  // Runs on across the groups: Together has outputs 1 and 2, Gap 3 to 5 and Row 6 to 8. A group is
  // numbered after its first child, which makes Gap G3.
  let output = 0;
  /** Each child has an output of its own, in their order. */
  const group = (name: string, files: (string | undefined)[], fields: object) => [
    { id: name, number: `G${output + 1}`, name, type: 'Group', ...fields },
    ...files.map((file, child) => {
      output += 1;
      const own = output;
      return {
        id: `${name}${child}`,
        number: `${own}`,
        name: `${name} ${child + 1}`,
        type: 'Audio',
        parentId: name,
        level: 1,
        file,
        ...sound.routeTo(own),
      };
    }),
  ];
  const thrice = { groupLoopEnabled: true, groupLoopMode: 'Count', groupLoopCount: 3 };
  const cues = [
    ...group('Together', [short, long], { groupPlaybackMode: 'All', ...thrice }),
    ...group('Gap', [short, missing, short], { groupPlaybackMode: 'Playlist' }),
    ...group('Row', [stopped, short, short], { groupPlaybackMode: 'Playlist' }),
  ];
  [app, page] = await startWithShow({ cues }, { args: sound.args });
});
after(() => app.close());

async function go(name: string): Promise<void> {
  // GO starts the selected cue, so the row is clicked first. The exact name keeps Gap from also
  // finding its children.
  await page.locator('#cueTableBody').getByText(name, { exact: true }).click();
  await page.locator('#goBtn').click();
}

const log = (text: string) => page.locator('#drawer').getByText(text).last().waitFor();

/** When the output sounded, as frames from and to. */
function heardOn(output: number): [from: number, to: number][] {
  const spans: [number, number][] = [];
  let wasLoud = false;
  // A span opens at the first loud frame and grows with each further one. Frames 10 to 12 give
  // [10, 13], so the end is exclusive and to - from is the length.
  for (const [frame, sample] of sound.heardOn(output).entries()) {
    const isLoud = sample > 0.01;
    const last = spans.at(-1);
    if (isLoud && !wasLoud) spans.push([frame, frame + 1]);
    else if (isLoud && last) last[1] = frame + 1;
    wasLoud = isLoud;
  }
  return spans;
}

test('a group plays all its children three times to their ends, each time from one frame on', async () => {
  await go('Together');
  await log('Group G1 finished');
  const [short, long] = [heardOn(1), heardOn(2)];
  // Equal starts in every round also show that the short child waits for the long one before it is
  // repeated.
  assert.deepEqual(
    short.map(([from]) => from),
    long.map(([from]) => from),
  );
  // Three spans of exactly RATE frames mean that no round is cut short, and that silence separates
  // one from the next.
  assert.deepEqual(
    short.map(([from, to]) => to - from),
    [RATE, RATE, RATE],
  );
  assert.deepEqual(
    long.map(([from, to]) => to - from),
    [1.5 * RATE, 1.5 * RATE, 1.5 * RATE],
  );
});

test('a playlist goes past a missing file, which plays once it is back', async () => {
  await go('Gap');
  await log('Group G3 finished');
  // The middle child has no file and stays silent, yet the third still gets its turn.
  assert.deepEqual(
    [3, 4, 5].map((output) => heardOn(output).length),
    [1, 0, 1],
  );

  await page
    .locator('#cueTableBody')
    .getByTitle(/^Audio play error: thunder\.wav/)
    .waitFor();

  // The file appears at the path that the cue already names, and it must play without a new start
  // or a new assignment.
  copyFileSync(await makeMedia({ type: 'wav', seconds: 1, sound: ['steady'] }), missing);
  await go('Gap 2');
  await log('Cue 4 finished');
  assert.equal(heardOn(4).length, 1);
});

test('Stop All leaves silence, and GO plays again', async () => {
  await go('Row');
  // Stopping before anything sounds would prove little, so the first child has to be heard first.
  await until('the first cue', () => heardOn(6).length > 0);
  await page.locator('#previewStopBtn').click();
  await page.getByRole('button', { name: 'Stop All' }).click();
  await log('Stopped all cues');
  // Nothing takes its turn either when it would have ended.
  await page.waitForTimeout(1000 * STOPPED_SECONDS);
  // One span on output 6 and none on 7 and 8: the stopped cue did not resume, and its end did not
  // start the next child.
  assert.deepEqual(
    [6, 7, 8].map((output) => heardOn(output).length),
    [1, 0, 0],
  );
  assert.equal(await page.locator('#cueTableBody').getByText('▶').count(), 0);
  await go('Row 2');
  await log('Cue 7 finished');
  assert.equal(heardOn(7).length, 1);
});
