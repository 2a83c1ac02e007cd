/*
 * Plays a file, single buffers, an ASIO cue and timecode through one application and checks the
 * captured samples or the reported state. The tests share the capture, the application and its
 * start page, so their order matters. The first one reads the capture from its beginning, and the
 * next two note its length beforehand and look only at what follows. The last one crashes the
 * shared page, so no test that needs the page can come after it.
 */
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import type { Page } from 'playwright-core';
import { type RunningTavolen, startTavolen } from '../support/app';
import { captureSound } from '../support/capture';
import { makeNoise, soundOf } from '../support/media';
import { until } from '../support/until';

const capture = captureSound(2);
let app: RunningTavolen;
let page: Page;

before(async () => {
  app = await startTavolen({ args: capture.args });
  // The workspace would close the stream that it doesn't need.
  page = await app.page('start');
});
after(() => app.close());

test('a prepared file is heard sample for sample, from its first frame to its last', async () => {
  // Samples stored as 32-bit floats are not rounded, so the comparison at the end can ask for
  // equality.
  const encoding = ['-c:a', 'pcm_f32le'];
  const file = await makeNoise('wav', 6, encoding);
  const refused = await page.evaluate(async (file) => {
    const prepared = await PageBridge.prepareNativeAudio(file);
    if (!prepared.ok) return prepared.error.message;
    let lease: Awaited<ReturnType<typeof PageBridge.acquireNativePreparedAudio>>;
    // The file may still be in preparation when a lease is asked for, so the request is repeated
    // until it is granted.
    do {
      const { preparationHandle } = prepared.result;
      lease = await PageBridge.acquireNativePreparedAudio(preparationHandle, {
        first: 0,
        count: 0,
      });
    } while (!lease.ok);

    const { leaseHandle, sampleRate: rate, frameCount } = lease.result;
    // Five seconds are enough for the rest to arrive, also on a busy machine.
    const first = 5 * rate;
    // Both parts name a place in the leased audio instead of carrying samples. At a rate of
    // 48,000, the first 240,000 frames are loaded at the start and the sixth second, from frame
    // 240,000 on, is appended.
    const start = { leaseHandle, first: 0 };
    const rest = { leaseHandle, first };
    // The stream starts before the rest is appended, so the seam at five seconds is crossed in
    // play. A frame lost or doubled there would shift all that follows and fail the comparison.
    const replies = [
      await PageBridge.nativePlaybackOpen(),
      await PageBridge.nativePlaybackLoadStartupPcmBuffer(start, rate, 2, first, 1, 1),
      await PageBridge.nativePlaybackSetVoiceOutputMatrix(1, [1], [0, 1]),
      await PageBridge.nativePlaybackStart(),
      await PageBridge.nativePlaybackAppendPcmBuffer(rest, rate, 2, frameCount - first, 1, true, 1),
    ];
    return replies.find(({ ok }) => !ok)?.lastError;
  }, file);
  assert.equal(refused, undefined);

  const source = soundOf(file);
  const heard = await until('the whole file', () => {
    const sound = playedSince(0);
    // Waiting for more samples than the source has makes sure that its last frame is in.
    return sound.length > source.length && sound.subarray(0, source.length);
  });
  assert.deepEqual(heard, source);
});

test('64 armed voices start on one frame, and one that is sought to 60 s begins there', async () => {
  const before = played().length;
  await page.evaluate(async () => {
    // Voices 100 to 163 each hold a single sample of 1 at a gain of 1/64. Only if all of them fall
    // on the same frame do they add up to 1; if one came late, the first frame would hold 63/64,
    // about 0.984.
    const group = Array.from({ length: 64 }, (_, i) => 100 + i);
    for (const voice of group) {
      const click = Float32Array.of(1);
      const nothing = new Float32Array(0);
      await PageBridge.nativePlaybackLoadStartupPcmBuffer(click, 48_000, 1, 1, 1, voice, true);
      await PageBridge.nativePlaybackAppendPcmBuffer(nothing, 48_000, 1, 0, 1, true, voice);
      await PageBridge.nativePlaybackSetVoiceOutputMatrix(voice, [1 / 64]);
    }
    // The voices were loaded armed, so none may sound before this one call releases them together.
    await PageBridge.nativePlaybackReleaseVoiceGroup(group);
  });
  // Until something is heard there is no first sample, so the wait goes on.
  const click = await until('the click', () => playedSince(before)[0]);
  assert.equal(click, 1);

  const beforeSeek = played().length;
  await page.evaluate(async () => {
    const seconds = 48_000;
    const silence = new Float32Array(2 * seconds);
    // The silence covers the seconds 0 to 2 and this buffer the seconds 2 to 61. Its last second,
    // from 58 × 48,000 on, is therefore what belongs at 60 s, and a start even one frame early
    // would give 0.25.
    const rest = new Float32Array(59 * seconds).fill(0.25).fill(0.5, 58 * seconds);
    const held = [silence, seconds, 1, silence.length] as const;
    await PageBridge.nativePlaybackLoadStartupPcmBuffer(...held, 0, 2, true);
    // The place sought lies beyond the two seconds loaded so far. Its sound arrives only with the
    // append, after the voice has been released.
    await PageBridge.nativePlaybackSeekVoice(2, 60);
    await PageBridge.nativePlaybackSetVoiceOutputMatrix(2, [1]);
    await PageBridge.nativePlaybackReleaseVoiceGroup([2]);
    await PageBridge.nativePlaybackAppendPcmBuffer(rest, 48_000, 1, rest.length, 1, true, 2);
  });
  const sought = await until('the sound at 60 s', () => {
    const sound = playedSince(beforeSeek);
    // With two channels at 48,000, 96,000 samples are one second, as long as the part from 60 s
    // on.
    return sound.length > 96_000 && sound;
  });
  assert.equal(sought[0], 0.5);
});

test('an ASIO driver plays on the outputs that the matrix names', async () => {
  const before = played().length;
  const replies = await page.evaluate(async () => [
    await PageBridge.startAsioActualCuePlayback({ name: 'Audio capture' }),
    await PageBridge.enqueueAsioCueAudio(Float32Array.of(0.5), 1, 'cue'),
    await PageBridge.setAsioVoiceOutputMatrix('cue', [0, 0.5]),
    await PageBridge.startAsioActualCuePlayback({ name: 'Unplugged' }),
  ]);
  // A driver name that doesn't exist must be refused, while the cue on the first driver is still
  // heard below.
  assert.deepEqual(
    replies.map(({ ok }) => ok),
    [true, true, true, false],
  );
  const [left, right] = await until('the click', () => {
    const heard = playedSince(before);
    return heard.length > 0 && heard;
  });
  // The matrix gives the first output nothing and the second half of the sample: 0.5 × 0.5 = 0.25.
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
    // At 25 frames a second, a frame above 25 means that timecode has run for more than a second
    // from frame 0, beyond what it could reach before the stream was closed.
    return state.ok && (state.currentFrame ?? 0) > 25;
  });

  await page.evaluate(async () => {
    // A minute of sound can't simply run out while the test waits for silence.
    const tone = new Float32Array(48_000 * 60).fill(0.5);
    await PageBridge.nativePlaybackOpen();
    await PageBridge.nativePlaybackLoadStartupPcmBuffer(tone, 48_000, 1, tone.length, 1, 3);
    await PageBridge.nativePlaybackStart();
    // The settings window has to be open before the crash, as it is the one that can still be
    // asked afterwards.
    await PageBridge.openSettings();
  });
  const settings = await app.page('settings');
  const browser = await page.context().newCDPSession(page);
  // A page that crashes may never answer, so the call is not awaited and its failure is ignored.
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
    // The voice, the timecode and the stream must all be gone; one that is left keeps the wait
    // going.
    return !left.includes(true);
  });
});

/**
 * The capture grows while the application plays, so this is asked anew each time. The samples of
 * the two channels take turns.
 */
const played = () => capture.heardOn(1, 2);

/** What was played since there were so many samples, from the first sound on. */
function playedSince(start: number): Float32Array {
  const sound = played().subarray(start);
  const first = sound.findIndex((sample) => sample !== 0);
  // The cut falls on an even index, so the left sample stays first even if only the right one
  // sounds: a first sound at 7 gives a start at 6. This needs an even start as well. Silence alone
  // gives an empty array.
  return sound.subarray(first < 0 ? sound.length : first - (first % 2));
}
