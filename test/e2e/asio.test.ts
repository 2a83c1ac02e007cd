/*
 * Plays cues through ASIO drivers on a test sound device and checks which driver sounds, what is
 * logged when one can't be used, and that an unplugged one plays again. The tests share one
 * device, app and page, and so also one log, which keeps the lines of earlier tests.
 */
import { after, before, test } from 'node:test';
import type { Page } from 'playwright-core';
import type { RunningTavolen } from '../support/app';
import { makeMedia } from '../support/media';
import { type SoundDevice, startSoundDevice } from '../support/sound-device';
import { selectCue, startWithShow, withoutStopQuestion } from '../support/steps';
import { soundServer } from '../support/systems';
import { until } from '../support/until';

let device: SoundDevice;
let unplugHall: () => void;
let app: RunningTavolen;
let page: Page;

before(async () => {
  // Hooks run even when the tests are skipped. Device and app then stay undefined, hence the `?.`
  // in `after`.
  if (soundServer.skip) return;
  device = await startSoundDevice();
  unplugHall = device.addOutput('hall');
  // The short file lets a cue finish within a test; the long one keeps a driver busy while others
  // are tried.
  const [short, long] = await Promise.all(
    [3, 60].map((seconds) => makeMedia({ type: 'wav', seconds, sound: ['steady'] })),
  );
  const driver = (name: string) => ({
    name: `The ${name}`,
    driverType: 'ASIO',
    systemDevice: name,
    systemDeviceId: `asio:${name}`,
    asioDriverName: name,
  });
  const cue = (name: string, file: string | undefined, output: string) => ({
    id: name,
    number: name,
    name,
    type: 'Audio',
    file,
    audioOutput: `asio:${output}`,
  });
  // "gone" has a profile like the others, but no output of that name is ever added.
  const outputProfiles = [driver('stage'), driver('hall'), driver('gone')];
  [app, page] = await startWithShow(
    {
      cues: [
        cue('Hall', short, 'hall'),
        cue('Stage', long, 'stage'),
        cue('Gone', short, 'gone'),
        cue('Long', long, 'hall'),
      ],
      projectSettings: { audio: { engine: 'asio', outputProfiles } },
    },
    { environment: device.environment, userData: withoutStopQuestion() },
  );
});
after(async () => {
  await app?.close();
  await device?.end();
});

async function go(name: string): Promise<void> {
  await selectCue(page, name);
  await page.locator('#goBtn').click();
}

/**
 * Takes the first match in the whole log, so the text must not have been logged by an earlier
 * step.
 */
const logged = (text: string) => page.locator('#drawer').getByText(text).first().waitFor();

/** Stops all cues, for the first or second time. */
async function stop(times: number): Promise<void> {
  // The log keeps old lines, so a second stop must wait for the second line; `nth` counts from 0.
  await page.locator('#previewStopBtn').click();
  await page
    .locator('#drawer')
    .getByText('Stopped all cues')
    .nth(times - 1)
    .waitFor();
}

/** The driver that sounds now. */
function sounding(driver: string) {
  return until(`sound on ${driver}`, async () => {
    // The name alone would also fit an open but silent driver, so the peak must be above 0 too. A
    // missing peak counts as silence.
    const { driverName, nativeMixPeak } = await page.evaluate(() => PageBridge.getAsioStatus());
    return driverName === driver && (nativeMixPeak ?? 0) > 0;
  });
}

test('a cue goes to its own ASIO driver, unless others play on another', soundServer, async () => {
  await go('Long');
  await sounding('hall');
  await go('Stage');
  await logged('"The stage" is not opened while other cues play.');
  await stop(1);
  const recording = await device.record();
  await go('Stage');
  await sounding('stage');
  // Looks at what reaches the device itself, not at what the app reports.
  await until('the sound', () => recording.samples().at(-1) === 0.5);
  await recording.end();
  // Until then no other driver is opened.
  await stop(2);
});

test('a cue whose driver is not there fails by its name', soundServer, async () => {
  await go('Gone');
  await logged('The ASIO driver "gone" is not there.');
});

test('an unplugged driver plays on once it is back, and the next cue', soundServer, async () => {
  await go('Long');
  await sounding('hall');
  unplugHall();
  await logged('Cues run on in silence');
  // The output returns under the same name, which is how the waiting cue's driver is found again.
  device.addOutput('hall');
  await logged('The sound device is back.');
  await sounding('hall');
  await go('Hall');
  await logged('Cue Hall finished');
});
