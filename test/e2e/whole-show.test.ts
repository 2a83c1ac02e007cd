/**
 * One show on its whole way: its devices are set up and its cues built through the pages alone. It
 * is saved, packed, unpacked on another computer, and run there from the first cue to the last.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import path from 'node:path';
import { test } from 'node:test';
import { startTavolen } from '../support/app';
import { startChild } from '../support/child';
import { buildCues, buildTriggeredCues, logged, setUpDevices } from '../support/gala';
import { freePorts } from '../support/network';
import { setClock } from '../support/page-clock';
import { pictureOf } from '../support/pictures';
import { type SoundDevice, startSoundDevice } from '../support/sound-device';
import { newProject, runMenu, selectCue } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

const RATE = 48_000;
const displays = [
  { x: 0, y: 0, width: 1600, height: 1000 },
  { x: 1600, y: 0, width: 320, height: 180 },
];

test('a show that was built by hand runs on another computer from its first cue to its last', async (t) => {
  const device = await startSoundDevice();
  t.after(device.end);
  device.addOutput('house', 8);
  const [showPort = 0, lightsPort = 0] = await freePorts(2);
  const ports = { show: showPort, lights: lightsPort };
  const folder = temporaryFolder();
  const show = path.join(folder, 'Gala.tavl');
  const packed = path.join(folder, 'Gala.tavlp');
  // Packages are unpacked among the operator's documents.
  const environment = { ...device.environment, HOME: folder };

  const here = await startTavolen({ displays, environment, dialogs: [show, packed] });
  t.after(here.close);
  const builder = await newProject(here);
  await step('the devices are set up', () => setUpDevices(here, builder, ports));
  await step('the cues are built', () => buildCues(builder));
  await step('the triggers are set', () => buildTriggeredCues(builder));
  await step('the show is saved and packed', async () => {
    assert.equal(await builder.locator('#statusCueProblems').isVisible(), false);
    await runMenu(builder, 'save');
    await logged(builder, `Saved show to ${show}`);
    await runMenu(builder, 'export');
    await builder.getByText('Package exported • 3 media').waitFor();
    await here.close();
  });

  const there = await startTavolen({ displays, environment, dialogs: [packed] });
  t.after(there.close);
  const page = await newProject(there);
  await step('another computer unpacks it', async () => {
    await runMenu(page, 'import');
    await page.getByText('Package imported • 3 media').waitFor();
    await page.getByRole('button', { name: 'Show', exact: true }).click();
    await page.getByRole('tab', { name: 'Main Cue List' }).click();
    await selectCue(page, 'Song');
  });
  const house = await listen(device);
  t.after(house.end);
  const lights = await listenToOsc(ports.lights);
  t.after(lights.end);
  const go = () => page.locator('#goBtn').click();
  /** GO, and then these levels on the first outputs; the others are silent. */
  const sounds = (name: string, ...levels: number[]) =>
    step(name, async () => {
      await go();
      await house.plays(levels);
    });

  await sounds('a song plays', 0.5, 0.5, 0.5);
  await sounds('a speech lowers it by 12 dB', 0.5 + 0.126, 0.5 + 0.126, 0.126);
  await sounds('the song is alone again', 0.5, 0.5, 0.5);
  await sounds('it fades by 20 dB', 0.05, 0.05, 0.05);
  await sounds('it pauses');
  await sounds('it goes on', 0.05, 0.05, 0.05);
  await sounds('it stops');
  await step('rain turns in its loop, softly, until it is let go', async () => {
    await go();
    await until('three turns', () => house.soundingSeconds() > 3);
    assert.ok(house.levels[0] && house.levels[0] < 0.1, `The rain is at ${house.levels[0]}.`);
    await go();
    await house.plays([]);
  });
  await step('a film is seen around its mask on the second display', async () => {
    await go();
    const side = await there.page('output', 'Display 2');
    await until('the film', async () => {
      const { width, height, data } = await pictureOf(side);
      const redAt = (x: number, y: number) =>
        data[3 * (Math.floor(y * height) * width + Math.floor(x * width))] ?? 0;
      return redAt(0.8, 0.8) > 200 && redAt(0.3, 0.3) < 30;
    });
  });
  await sounds('two songs begin together', 1, 1);
  await step('lights go on one after the other, then two in any order', async () => {
    await go();
    await lights.hear('/row/1', '/row/2');
    await go();
    await lights.hear('/any/1', '/any/2');
    assert.ok(lights.text().indexOf('/row/1') < lights.text().indexOf('/row/2'));
  });
  await step('a MIDI cue plays the pad, which starts a cue in the other list', async () => {
    await go();
    await lights.hear('/by/pad');
  });
  await step('timecode, a desk, a key and the clock start cues there, too', async () => {
    await go();
    await lights.hear('/by/timecode');
    // Programs on the same machine, too, reach the show by the address that it listens on.
    const network = await page.evaluate(() => PageBridge.getNetworkStatus());
    const address = (network.ok && network.profiles[0]?.bindAddress) || '';
    execFileSync('oscsend', [address, String(ports.show), '/rain']);
    await lights.hear('/by/osc');
    await page.keyboard.press('F9');
    await lights.hear('/by/key');
    // A Saturday.
    await setClock(page, '2026-03-14T07:59:58');
    await lights.hear('/by/clock');
  });
});

/** What fails names its step, and ends the show there. */
async function step(name: string, act: () => Promise<void>): Promise<void> {
  try {
    await act();
  } catch (error) {
    throw new Error(`It failed where ${name}`, { cause: error });
  }
}

/** What the eight outputs of the house play. Every file holds 0.5 where it sounds. */
async function listen(device: SoundDevice) {
  const levels = new Array<number>(8).fill(0);
  let [count, silentAt] = [0, 0];
  const recording = await device.record('house');
  recording.onSamples((samples) => {
    for (const sample of samples) {
      levels[count % 8] = sample;
      if (count % 8 === 0 && sample === 0) silentAt = count;
      count += 1;
    }
  });
  return {
    levels,
    end: recording.end,
    /** Since when the first output sounds without a break. */
    soundingSeconds: () => (count - silentAt) / 8 / RATE,
    plays: (expected: readonly number[]) =>
      until(`${expected} in the house`, () =>
        levels.every((level, at) => Math.abs(level - (expected[at] ?? 0)) < 0.01),
      ),
  };
}

async function listenToOsc(port: number) {
  const dump = startChild('oscdump', ['-L', String(port)], { stdio: ['ignore', 'pipe', 'ignore'] });
  let text = '';
  dump.stdout?.on('data', (more) => {
    text += more;
  });
  return {
    text: () => text,
    hear: (...addresses: string[]) =>
      until(`${addresses}`, () => addresses.every((address) => text.includes(address))),
    end: () => dump.kill(),
  };
}
