import assert from 'node:assert/strict';
import { copyFileSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import test from 'node:test';
import { startTavolen } from '../support/app';
import { makeMedia, makeNoise } from '../support/media';
import { processesOf } from '../support/processes';
import { newProject, startWithShow } from '../support/steps';
import { processFolder } from '../support/systems';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

test('what a page has prepared goes with the page', processFolder, async (t) => {
  const userData = temporaryFolder();
  const app = await startTavolen({ userData });
  t.after(app.close);
  const page = await newProject(app);
  const file = await makeMedia({ type: 'mp3', seconds: 60, sound: [440, 'noise'] });

  const prepared = await page.evaluate(async (file) => {
    const sequential = PageBridge.prepareNativeAudioSequentialRange(file, 48000, 2, 'cue', 0, 10);
    const handles = [];
    for (const reply of [await PageBridge.prepareNativeAudio(file), await sequential]) {
      if (!reply.ok) throw new Error(reply.error.message);
      handles.push(reply.result.preparationHandle);
    }
    for (const handle of handles) {
      for (let state = 'queued'; state !== 'ready'; ) {
        const now = await PageBridge.getNativeAudioPreparationState(handle);
        if (!now.ok || now.result.error) throw new Error(JSON.stringify(now));
        state = now.result.state;
      }
    }
    const part = await PageBridge.acquireNativePreparedAudio(handles[0] ?? 0, {
      first: 48_000,
      count: 10,
    });
    const stats = await PageBridge.getNativeAudioPreparationStats();
    if (!part.ok || !stats.ok) throw new Error('There is no prepared sound.');
    return { ...part.result, pcm: part.result.pcm.length, held: stats.result.preparedBytes };
  }, file);
  assert.equal(prepared.pcm, 20);
  assert.equal(prepared.frameCount, 60 * 48_000);
  assert.equal(prepared.held, 70 * 48_000 * 8);
  const decoders = () => processesOf(userData).filter(({ command }) => command.includes(file));
  assert.equal(decoders().length, 1, 'the decoder of the stream waits for the next range');

  await page.evaluate(() => PageBridge.openSettings());
  const settings = await app.page('settings');
  // Its decoder still waits when the application ends, which takes it along.
  await settings.evaluate(
    (file) => PageBridge.prepareNativeAudioSequentialRange(file, 48000, 2, 'other', 20, 1),
    file,
  );
  const browser = await page.context().newCDPSession(page);
  browser.send('Page.crash').catch(() => {});
  await until('the end of what the page held', async () => {
    const stats = await settings.evaluate(() => PageBridge.getNativeAudioPreparationStats());
    return stats.ok && stats.result.entryCount === 1 && stats.result.preparedBytes === 48_000 * 8;
  });
  await until('the end of its decoder', () => decoders().length === 1);
});

test('a cue whose file is away says which one, until that is back', async (t) => {
  const file = path.join(temporaryFolder(), 'rain.wav');
  const away = `${file}.away`;
  copyFileSync(await makeNoise('wav', 1), away);
  const [app, page] = await startWithShow([{ type: 'Audio', name: 'Rain', file }]);
  t.after(app.close);
  const problems = page.locator('#statusCueProblems');
  const sign = page.getByRole('button', { name: `Missing file: ${file}` });
  for (let times = 0; times < 2; times += 1) {
    await sign.waitFor();
    await problems.getByText('1').waitFor();
    renameSync(away, file);
    await sign.waitFor({ state: 'detached' });
    await problems.waitFor({ state: 'hidden' });
    renameSync(file, away);
  }
});

test('a file that can’t be played says so, until it is converted in its place', async (t) => {
  const film = (encoder: string, ...options: string[]) =>
    makeMedia({
      type: 'mp4',
      seconds: 1,
      picture: '#ff0000',
      encoding: ['-c:v', encoder, ...options],
    });
  const key = '0123456789abcdef'.repeat(2);
  // Each would otherwise be locked in another way, and by chance, one in thirty is heard in part.
  const scheme = ['-encryption_scheme', 'cenc-aes-ctr', '-fflags', '+bitexact'];
  const locked = [...scheme, '-encryption_key', key, '-encryption_kid', key];
  const folder = temporaryFolder();
  const holiday = path.join(folder, 'holiday.mp4');
  const part = path.join(folder, 'part.mp4');
  const song = path.join(folder, 'song.m4a');
  copyFileSync(await film('mpeg4'), holiday);
  copyFileSync(await film('libx264', '-output_ts_offset', '20'), part);
  copyFileSync(await makeNoise('m4a', 1, locked), song);
  const [app, page] = await startWithShow([
    { type: 'Video', name: 'Holiday', file: holiday },
    { type: 'Video', name: 'Part', file: part },
    { type: 'Audio', name: 'Song', file: song },
  ]);
  t.after(app.close);
  const cases = [
    ['MPEG-4 part 2 can’t be shown', holiday, await film('libx264')],
    ['picture would begin too late', part, await film('libx264')],
    ['No sound can be read from this file', song, await makeNoise('m4a', 1)],
  ] as const;
  const signs = cases.map(([name]) => page.getByRole('button', { name }));
  for (const sign of signs) await sign.waitFor();
  for (const [, file, converted] of cases) copyFileSync(converted, file);
  for (const sign of signs) await sign.waitFor({ state: 'detached' });
});

test('a film that was whole when the show was saved says so once it is broken', async (t) => {
  const whole = await makeMedia({ type: 'mp4', seconds: 1, picture: '#ff0000' });
  const half = readFileSync(whole).subarray(0, statSync(whole).size / 2);
  const file = path.join(temporaryFolder(), 'storm.mp4');
  writeFileSync(file, half);
  const { size, mtimeMs } = statSync(whole);
  const sourceIdentity = { sizeBytes: size, modifiedMs: mtimeMs };
  const mvmedia = { durationSeconds: 1, video: { present: true, codec: 'h264' }, sourceIdentity };
  const [app, page] = await startWithShow([{ type: 'Video', name: 'Storm', file, mvmedia }]);
  t.after(app.close);
  const sign = page.getByRole('button', { name: `File can’t be read: ${file}` });
  await sign.waitFor();
  copyFileSync(whole, file);
  await sign.waitFor({ state: 'detached' });
  writeFileSync(file, '');
  await sign.waitFor();
});
