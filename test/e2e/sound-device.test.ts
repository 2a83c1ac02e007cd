/*
 * Runs the same tests over two roads, the sound server and the hidden page, and records what
 * reaches the device. The hooks of each suite set the device, application and page that the tests
 * and the helpers at the end share, which works because the suites run one after the other. The
 * tests call the playback functions from within the page instead of starting cues.
 */
import assert from 'node:assert/strict';
import { after, before, suite, test } from 'node:test';
import type { Page } from 'playwright-core';
import { type RunningTavolen, startTavolen } from '../support/app';
import { type SoundDevice, startSoundDevice } from '../support/sound-device';
import { soundServer } from '../support/systems';
import { until } from '../support/until';

let device: SoundDevice;
let app: RunningTavolen;
let page: Page;

for (const [road, soundThroughPage] of [
  ['the sound server', false],
  ['the hidden page', true],
] as const) {
  suite(`by ${road}`, soundServer, () => {
    before(async () => {
      // The device comes first because the application is started with its environment. The end
      // goes the other way round, so the application never outlives its device.
      device = await startSoundDevice();
      app = await startTavolen({ environment: device.environment, soundThroughPage });
      // The workspace would close the stream that it doesn't need.
      page = await app.page('start');
      await untilOutputs(1);
    });
    after(async () => {
      await app.close();
      await device.end();
    });

    test('sound reaches the device from its beginning to its end', async () => {
      const recording = await device.record();
      const frames = 48_000;
      const failure = await page.evaluate(async (frames) => {
        // The ramp rises from 1/48,000 to 1 within a second, so the value of a sample tells its
        // place. A first value of 0.05 would mean that about 2,400 frames were lost. No sample is
        // zero, so zeros in the recording are silence.
        const ramp = Float32Array.from({ length: frames }, (_, i) => (i + 1) / frames);
        const replies = [
          await PageBridge.nativePlaybackOpen(),
          await PageBridge.nativePlaybackStart(),
          await PageBridge.nativePlaybackLoadStartupPcmBuffer(ramp, 48_000, 1, frames, 1, 1),
          // Or the sound would fade where more of it is missing.
          await PageBridge.nativePlaybackAppendPcmBuffer(
            ramp.subarray(0, 0),
            48_000,
            1,
            0,
            1,
            true,
            1,
          ),
          await PageBridge.nativePlaybackSetVoiceOutputMatrix(1, [1], [0, 1]),
        ];
        // A refused call is a reply and not an exception. The first refusal gives its error, and
        // undefined means that all calls went well.
        return replies.find(({ ok }) => !ok)?.lastError;
      }, frames);
      assert.equal(failure, undefined);

      // On a busy machine the browser itself leaves out a few hundredths of a second.
      const heard = await until('the end', () => {
        const sound = recording.samples().filter((sample) => sample !== 0);
        // As long as the last sound is not above 0.95 this is false, and the wait goes on.
        return (sound.at(-1) ?? 0) > 0.95 && sound;
      });
      await recording.end();
      assert.ok((heard[0] ?? 1) < 0.05, `it began at ${heard[0]}`);
    });

    test('an output that is unplugged ends the stream, and its voices go on elsewhere', async () => {
      const unplug = device.addOutput('balcony');
      // The device has one output from the start, so the new one is expected in second place.
      const [, balcony] = await untilOutputs(2);
      await page.evaluate((id) => PageBridge.nativePlaybackOpen(id), balcony?.id);
      await loadEndless(2);
      unplug();
      await untilOutputs(1);
      const status = () => page.evaluate(() => PageBridge.nativePlaybackStatus());
      const lost = await until('the end of the stream', async () => {
        const { lastError } = await status();
        return lastError;
      });
      assert.match(lost, /balcony/);

      const recording = await device.record();
      // The voice is not loaded again. What is heard after this must be the one from before the
      // loss, now on a stream opened without an id.
      await page.evaluate(async () => {
        await PageBridge.nativePlaybackOpen();
        await PageBridge.nativePlaybackStart();
      });
      assert.equal((await status()).lastError, undefined);
      await until('the voices', () => recording.samples().at(-1) === 0.5);
      await recording.end();
    });
  });
}

/** The outputs that the open page is told of. */
function untilOutputs(count: number) {
  return until(`${count} outputs`, async () => {
    const { playbackDevices } = await page.evaluate(() => PageBridge.getWasapiDevices());
    return playbackDevices.length === count && playbackDevices;
  });
}

/**
 * Loads a minute of steady sound, far more than the test needs, and no closing append follows as
 * it does for the ramp. The value 0.5 is what the test looks for in the recording.
 */
async function loadEndless(voice: number): Promise<void> {
  await page.evaluate(async (voice) => {
    const steady = new Float32Array(48_000 * 60).fill(0.5);
    await PageBridge.nativePlaybackLoadStartupPcmBuffer(steady, 48_000, 1, steady.length, 1, voice);
    await PageBridge.nativePlaybackSetVoiceOutputMatrix(voice, [1], [0, 1]);
  }, voice);
}
