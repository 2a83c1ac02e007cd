import assert from 'node:assert/strict';
import { copyFileSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { after, before, test } from 'node:test';
import type { Page } from 'playwright-core';
import { type RunningTavolen, startTavolen } from '../support/app';
import { makeMedia } from '../support/media';
import { temporaryFolder } from '../support/temporary-folder';

const OUTPUTS = 8;
const RATE = 48_000;

const folder = temporaryFolder();
const captured = path.join(folder, 'captured.wav');
const show = path.join(folder, 'groups.tavl');
const missing = path.join(folder, 'thunder.wav');
let app: RunningTavolen;
let page: Page;

before(async () => {
  const tone = (seconds: number) =>
    makeMedia({ type: 'wav', seconds, sound: ['steady'], encoding: ['-c:a', 'pcm_f32le'] });
  const [short, long] = await Promise.all([tone(1), tone(1.5)]);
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
        mixerOutputRouting: Array.from({ length: OUTPUTS }, (_, index) => ({
          output: index + 1,
          leftSource: index + 1 === own ? '1' : '0',
          rightSource: '0',
        })),
      };
    }),
  ];
  const thrice = { groupLoopEnabled: true, groupLoopMode: 'Count', groupLoopCount: 3 };
  const cues = [
    ...group('Together', [short, long], { groupPlaybackMode: 'All', ...thrice }),
    ...group('Gap', [short, missing, short], { groupPlaybackMode: 'Playlist' }),
    ...group('Row', [long, short, short], { groupPlaybackMode: 'Playlist' }),
  ];
  writeFileSync(show, JSON.stringify({ cues }));
  const capture = [`--audio-capture=${captured}`, `--audio-capture-outputs=${OUTPUTS}`];
  app = await startTavolen({ args: [show, ...capture] });
  page = await app.page('workspace');
  await page.getByText('Show loaded').waitFor();
});
after(() => app.close());

async function go(name: string): Promise<void> {
  await page.locator('#cueTableBody').getByText(name, { exact: true }).click();
  await page.locator('#goBtn').click();
}

const log = (text: string) => page.locator('#drawer').getByText(text).last().waitFor();

/** When the output sounded, as frames from and to. */
function heardOn(output: number): [from: number, to: number][] {
  const bytes = readFileSync(captured);
  const sound = bytes.subarray(bytes.indexOf('data') + 8);
  const spans: [number, number][] = [];
  let wasLoud = false;
  for (let frame = 0; frame < Math.floor(sound.length / (4 * OUTPUTS)); frame += 1) {
    const isLoud = sound.readFloatLE(4 * (frame * OUTPUTS + output - 1)) > 0.01;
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
  assert.deepEqual(
    short.map(([from]) => from),
    long.map(([from]) => from),
  );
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
  assert.deepEqual(
    [3, 4, 5].map((output) => heardOn(output).length),
    [1, 0, 1],
  );

  assert.equal(
    await page
      .locator('#cueTableBody')
      .getByTitle(/thunder\.wav/)
      .count(),
    1,
  );

  copyFileSync(await makeMedia({ type: 'wav', seconds: 1, sound: ['steady'] }), missing);
  await go('Gap 2');
  await log('Cue 4 finished');
  assert.equal(heardOn(4).length, 1);
});

test('Stop All leaves silence, and GO plays again', async () => {
  await go('Row');
  await log('Starting cue 6 Row 1 (Audio)');
  await page.locator('#previewStopBtn').click();
  await page.getByRole('button', { name: 'Stop All' }).click();
  await log('Stopped all cues');
  await page.waitForTimeout(2500);
  assert.deepEqual(
    [6, 7, 8].map((output) => heardOn(output).length),
    [1, 0, 0],
  );
  assert.equal(await page.locator('#cueTableBody').getByText('▶').count(), 0);
  await go('Row 2');
  await log('Cue 7 finished');
  assert.equal(heardOn(7).length, 1);
});
