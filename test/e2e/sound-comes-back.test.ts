/*
 * Breaks the sound output in one of three ways while a cue plays and checks that the same cue is
 * heard again without another GO. Each case is a test with its own device, user data and
 * application, and differs in the function that does the harm. The level is read from two
 * recordings, one begun before the failure and one after the return.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { makeMedia } from '../support/media';
import { processesOf } from '../support/processes';
import { type Recording, type SoundDevice, startSoundDevice } from '../support/sound-device';
import { selectCue, startWithShow } from '../support/steps';
import { soundServer } from '../support/systems';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

interface Running {
  device: SoundDevice;
  page: Page;
  userData: string;
}

/**
 * The hidden page is found by the end of its address among all targets of the browser, so the
 * session belongs to the browser and not to one page.
 */
async function closeHiddenPage({ page }: Running): Promise<void> {
  const browser = await page.context().browser()?.newBrowserCDPSession();
  const { targetInfos = [] } = (await browser?.send('Target.getTargets')) ?? {};
  const hidden = targetInfos.find(({ url }) => url.endsWith('sound-output.html'));
  await browser?.send('Target.closeTarget', { targetId: hidden?.targetId ?? '' });
}

/**
 * SIGKILL can't be caught, so the process gets no chance to close its streams first.
 */
async function endAudioProcess({ userData }: Running): Promise<void> {
  const found = processesOf(userData).find(({ command }) => command.includes('AudioService'));
  process.kill(found?.id ?? 0, 'SIGKILL');
}

const cases: [road: string, what: string, fail: (running: Running) => Promise<void>][] = [
  ['server', 'the sound server has started anew', ({ device }) => device.restart()],
  ['page', "the browser's audio process has died", endAudioProcess],
  ['page', 'the page that plays has gone', closeHiddenPage],
];

/**
 * One file of ten minutes serves all cases, so no cue runs out during a test.
 */
const file = await makeMedia({ type: 'flac', seconds: 600, sound: ['steady', 'steady'] });
/**
 * Half the amplitude is 20 × log10(0.5), about -6.02 dB. One cue then arrives at 0.250 and two
 * together at 0.500.
 */
const half = { mixerSourceDb: 20 * Math.log10(0.5) };

for (const [road, what, fail] of cases) {
  test(`by the ${road}: cues are heard again once ${what}`, soundServer, async (t) => {
    const device = await startSoundDevice();
    t.after(device.end);
    const userData = temporaryFolder();
    const cues = ['Rain', 'Thunder'].map((name) => ({
      type: 'Audio',
      name,
      file,
      durationSeconds: 600,
      ...half,
    }));
    const [app, page] = await startWithShow(
      { cues },
      { environment: device.environment, userData, soundThroughPage: road === 'page' },
    );
    t.after(app.close);
    const log = (text: string) => page.locator('#drawer').getByText(text).waitFor();
    // The sound is steady, so its newest sample is enough to tell the level. While a recording is
    // empty, this is undefined.
    const level = (recording: Recording) => recording.samples().at(-1)?.toFixed(3);

    const before = await device.record();
    await selectCue(page, 'Rain');
    await page.locator('#goBtn').click();
    await until('the cue', () => level(before) === '0.250');
    await fail({ device, page, userData });
    await log('Cues run on in silence');
    await log('The sound device is back.');
    const status = await page.evaluate(() => PageBridge.nativePlaybackStatus());
    assert.equal(status.started, true);
    // A new recording can't hold samples from before the failure, so 0.250 in it proves that the
    // cue plays now.
    const after = await device.record();
    await until('the cue again', () => level(after) === '0.250');
    await selectCue(page, 'Thunder');
    await page.locator('#goBtn').click();
    // Thunder alone would give 0.250, so 0.500 shows that Rain is still playing too.
    await until('both cues', () => level(after) === '0.500');
  });
}
