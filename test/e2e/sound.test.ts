import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { after, before, test } from 'node:test';
import type { Page } from 'playwright-core';
import { type RunningTavolen, startTavolen } from '../support/app';
import { makeMedia } from '../support/media';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

const captured = path.join(temporaryFolder(), 'captured.wav');
let app: RunningTavolen;
let page: Page;

before(async () => {
  app = await startTavolen({ args: [`--audio-capture=${captured}`] });
  // The workspace would close the stream that it doesn't need.
  page = await app.page('start');
});
after(() => app.close());

test('a prepared file is heard sample for sample, from its first frame to its last', async () => {
  const encoding = ['-c:a', 'pcm_f32le'];
  const file = await makeMedia({ type: 'wav', seconds: 3, sound: ['noise', 'noise'], encoding });
  const refused = await page.evaluate(async (file) => {
    const prepared = await PageBridge.prepareNativeAudio(file);
    if (!prepared.ok) return prepared.error.message;
    let lease: Awaited<ReturnType<typeof PageBridge.acquireNativePreparedAudio>>;
    do {
      const { preparationHandle } = prepared.result;
      lease = await PageBridge.acquireNativePreparedAudio(preparationHandle, {
        first: 0,
        count: 0,
      });
    } while (!lease.ok);

    const { leaseHandle, sampleRate: rate, frameCount } = lease.result;
    // Two seconds are enough for the rest to arrive, also on a busy machine.
    const first = 2 * rate;
    const start = { leaseHandle, first: 0 };
    const rest = { leaseHandle, first };
    const replies = [
      await PageBridge.nativePlaybackOpen(),
      await PageBridge.nativePlaybackLoadStartupPcmBuffer(start, rate, 2, first, 1, 1),
      await PageBridge.nativePlaybackStart(),
      await PageBridge.nativePlaybackSetVoiceOutputMatrix(1, [1], [0, 1]),
      await PageBridge.nativePlaybackAppendPcmBuffer(rest, rate, 2, frameCount - first, 1, true, 1),
    ];
    return replies.find(({ ok }) => !ok)?.lastError;
  }, file);
  assert.equal(refused, undefined);

  const source = soundOf(file);
  const heard = await until('the whole file', () => {
    const played = playedSince(0);
    return played.length > source.length && played.subarray(0, source.length);
  });
  assert.ok(heard.equals(source));
});

test('64 armed voices start on one frame, and one that is sought to 60 s begins there', async () => {
  const before = soundOf(captured).length;
  await page.evaluate(async () => {
    const group = Array.from({ length: 64 }, (_, i) => 100 + i);
    for (const voice of group) {
      const click = Float32Array.of(1);
      await PageBridge.nativePlaybackLoadStartupPcmBuffer(click, 48_000, 1, 1, 1, voice, true);
      await PageBridge.nativePlaybackSetVoiceOutputMatrix(voice, [1 / 64]);
    }
    await PageBridge.nativePlaybackReleaseVoiceGroup(group);
  });
  const click = await until('the click', () => samplesOf(playedSince(before))[0]);
  assert.equal(click, 1);

  const beforeSeek = soundOf(captured).length;
  await page.evaluate(async () => {
    const seconds = 48_000;
    const silence = new Float32Array(2 * seconds);
    const rest = new Float32Array(59 * seconds).fill(0.25).fill(0.5, 58 * seconds);
    const held = [silence, seconds, 1, silence.length] as const;
    await PageBridge.nativePlaybackLoadStartupPcmBuffer(...held, 0, 2, true);
    await PageBridge.nativePlaybackSeekVoice(2, 60);
    await PageBridge.nativePlaybackSetVoiceOutputMatrix(2, [1]);
    await PageBridge.nativePlaybackReleaseVoiceGroup([2]);
    await PageBridge.nativePlaybackAppendPcmBuffer(rest, 48_000, 1, rest.length, 1, true, 2);
  });
  const sought = await until('the sound at 60 s', () => {
    const played = samplesOf(playedSince(beforeSeek));
    return played.length > 48_000 && played;
  });
  assert.equal(sought[0], 0.5);
});

test('an ASIO driver plays on the outputs that the matrix names', async () => {
  const before = soundOf(captured).length;
  const replies = await page.evaluate(async () => [
    await PageBridge.startAsioActualCuePlayback({ name: 'Audio capture' }),
    await PageBridge.enqueueAsioCueAudio(Float32Array.of(0.5), 1, 'cue'),
    await PageBridge.setAsioVoiceOutputMatrix('cue', [0, 0.5]),
    await PageBridge.startAsioActualCuePlayback({ name: 'Unplugged' }),
  ]);
  assert.deepEqual(
    replies.map(({ ok }) => ok),
    [true, true, true, false],
  );
  const [left, right] = await until('the click', () => {
    const played = playedSince(before);
    return played.length > 0 && [played.readFloatLE(0), played.readFloatLE(4)];
  });
  assert.deepEqual([left, right], [0, 0.25]);
  await page.evaluate(() => PageBridge.stopAsioStream());
});

test('what a page plays ends with the page, timecode too, which outlives the stream', async () => {
  const session = 7;
  await page.evaluate(async (sessionId) => {
    const rate = { actualFps: 25, nominalFps: 25, dropFrame: false };
    const place = { startFrame: 0, outputChannel: 1, levelDb: -12 };
    await PageBridge.audioStartLtcOutput({ sessionId, engine: 'wasapi', ...rate, ...place });
    await PageBridge.nativePlaybackStop();
    await PageBridge.nativePlaybackClose();
  }, session);
  const frame = () =>
    page.evaluate((id) => PageBridge.audioGetLtcOutputState('wasapi', id), session);
  await until('timecode without a stream', async () => {
    const state = await frame();
    return state.ok && (state.currentFrame ?? 0) > 25;
  });

  await page.evaluate(async () => {
    const tone = new Float32Array(48_000 * 60).fill(0.5);
    await PageBridge.nativePlaybackOpen();
    await PageBridge.nativePlaybackLoadStartupPcmBuffer(tone, 48_000, 1, tone.length, 1, 3);
    await PageBridge.nativePlaybackStart();
    await PageBridge.openSettings();
  });
  const settings = await app.page('settings');
  const browser = await page.context().newCDPSession(page);
  browser.send('Page.crash').catch(() => {});
  await until('silence', async () => {
    const left = await settings.evaluate(
      async (id) => [
        (await PageBridge.nativePlaybackGetVoicePosition(3)).found,
        (await PageBridge.audioGetLtcOutputState('wasapi', id)).ok,
        (await PageBridge.nativePlaybackStatus()).opened,
      ],
      session,
    );
    return !left.includes(true);
  });
});

/** The samples of a WAV file as it is now. */
function soundOf(file: string): Buffer {
  const bytes = readFileSync(file);
  return bytes.subarray(bytes.indexOf('data') + 8);
}

/** What was played since the capture had so many bytes, from the first sound on. */
function playedSince(start: number): Buffer {
  const played = soundOf(captured).subarray(start);
  const first = played.findIndex((byte) => byte !== 0);
  return first < 0 ? played.subarray(0, 0) : played.subarray(first - (first % 8));
}

/** The left ones. */
function samplesOf(sound: Buffer): number[] {
  return Array.from({ length: sound.length >> 3 }, (_, i) => sound.readFloatLE(8 * i));
}
