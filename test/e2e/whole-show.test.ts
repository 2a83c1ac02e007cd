/**
 * One show on its whole way: set up and built through the pages alone, saved, packed, unpacked on
 * another computer, and run there from the first cue to the last.
 */
import path from 'node:path';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { type RunningTavolen, startTavolen } from '../support/app';
import { startChild } from '../support/child';
import { makeMedia } from '../support/media';
import { freePorts } from '../support/network';
import { middleOf } from '../support/pictures';
import { type SoundDevice, startSoundDevice } from '../support/sound-device';
import { newProject, runMenu, selectCue } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

const PAD = 'Tavolen Loopback';
const displays = [
  { x: 0, y: 0, width: 1600, height: 1000 },
  { x: 1600, y: 0, width: 320, height: 180 },
];

test('a show that was built by hand runs on another computer from its first cue to its last', async (t) => {
  const device = await startSoundDevice();
  t.after(device.end);
  device.addOutput('house', 8);
  const [input = 0, output = 0] = await freePorts(2);
  const folder = temporaryFolder();
  const show = path.join(folder, 'Gala.tavl');
  const packed = path.join(folder, 'Gala.tavlp');
  const song = await makeMedia({ type: 'wav', seconds: 60, sound: ['steady', 'steady'] });
  const film = await makeMedia({
    type: 'mp4',
    seconds: 60,
    picture: '#ff0000',
    size: { width: 320, height: 180 },
  });

  // Packages are unpacked among the operator's documents.
  const environment = { ...device.environment, HOME: folder };
  const here = await startTavolen({ displays, environment, dialogs: [show, packed] });
  t.after(here.close);
  const workspace = await newProject(here);

  await step('the devices are set up in the settings window', async () => {
    await setUpDevices(here, workspace, input, output);
  });

  await step('the cues are built in the workspace', async () => {
    const house = { propAudioOutput: 'House' };
    await addCue(workspace, 'Audio', {
      propName: 'Song',
      propFile: song,
      ...house,
    });
    await workspace.getByRole('tab', { name: 'Mixer' }).click();
    await workspace.locator('[data-output="3"] .source-left').fill('1');
    await workspace.keyboard.press('Enter');
    await addCue(workspace, 'Video', {
      propName: 'Film',
      propFile: film,
      propVideoOutput: 'Side',
    });
    await addCue(workspace, 'OSC', {
      propName: 'Light',
      propOscActionProfile: 'Booth',
      propOscActionMessage: '/light/1',
    });
  });

  await step('the show is saved and packed', async () => {
    await runMenu(workspace, 'save');
    await logged(workspace, `Saved show to ${show}`);
    await runMenu(workspace, 'export');
    await workspace.getByText('Package exported • 2 media').waitFor();
    await here.close();
  });

  const there = await startTavolen({ displays, environment, dialogs: [packed] });
  t.after(there.close);
  const page = await newProject(there);
  const house = await listen(device);
  t.after(house.end);
  const heard = listenToOsc(output);
  t.after(heard.end);
  const go = () => page.locator('#goBtn').click();

  await step('another computer unpacks it', async () => {
    await runMenu(page, 'import');
    await page.getByText('Package imported • 2 media').waitFor();
    await page.getByRole('button', { name: 'Show', exact: true }).click();
    await selectCue(page, 'Song');
  });

  await step('a song sounds on its own outputs', async () => {
    await go();
    await house.plays({ 1: 0.5, 2: 0.5, 3: 0.5 });
  });

  await step('a film is seen on the second display', async () => {
    await go();
    const side = await there.page('output', 'Display 2');
    await until('the film', async () => ((await middleOf(side))[0] ?? 0) > 200);
  });

  await step('a light is told to go on', async () => {
    await go();
    await until('the light', () => heard.text().includes('/light/1'));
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
async function setUpDevices(
  app: RunningTavolen,
  workspace: Page,
  input: number,
  output: number,
): Promise<void> {
  await runMenu(workspace, 'settings');
  const page = await app.page('settings');
  const open = (name: string) => page.locator(`[data-page="${name}"]`).click();
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  const field = (label: string) => page.getByLabel(label, { exact: true });

  await open('audio');
  await page.getByRole('button', { name: '+ Add' }).first().click();
  await field('Profile Name').fill('House');
  await choose(field('Device'), 'house');

  await open('video');
  await press('+ Add Output');
  await field('Profile Name').fill('Side');

  await open('network');
  await field('Profile Name').fill('Booth');
  await field('Input Port').fill(String(input));
  await field('Send OSC').check();
  await field('Output Port').fill(String(output));

  await open('control');
  await field('MIDI Input').selectOption(PAD);
  await field('MIDI Output').selectOption(PAD);

  const gone = page.waitForEvent('close');
  press('OK').catch(() => {});
  await gone;
  await logged(workspace, 'Settings applied');
}

/** Chooses the first entry with this text in it. */
async function choose(list: ReturnType<Page['locator']>, text: string): Promise<void> {
  const entry = list.locator('option', { hasText: text }).first();
  await entry.waitFor({ state: 'attached' });
  await list.selectOption(await entry.getAttribute('value'));
}

/** Adds a cue by its button, and fills its fields wherever they stand in the inspector. */
async function addCue(
  page: Page,
  type: string,
  fields: Record<string, string | boolean>,
): Promise<void> {
  await page.locator('.cue-tools').getByRole('button', { name: type, exact: true }).click();
  for (const [id, value] of Object.entries(fields)) {
    const field = page.locator(`#${id}`);
    const tab = await field.evaluate((element) => element.closest('.tab-content')?.id);
    await page.locator(`[aria-controls="${tab}"]`).click();
    if (typeof value === 'boolean') await field.setChecked(value);
    else if (await field.evaluate((element) => element instanceof HTMLSelectElement)) {
      await choose(field, value);
    } else {
      await field.fill(value);
      await field.press('Enter');
    }
  }
}

async function logged(page: Page, text: string): Promise<void> {
  await page.locator('#drawer > *', { hasText: text }).first().waitFor({ state: 'attached' });
}

/** How loud each output of the house is, where every file holds 0.5 throughout. The first is 1. */
async function listen(device: SoundDevice) {
  const levels = new Float32Array(8);
  let count = 0;
  const recording = await device.record('house');
  recording.onSamples((samples) => {
    for (const sample of samples) {
      levels[count % 8] = sample;
      count += 1;
    }
  });
  return {
    end: recording.end,
    plays: (expected: Record<number, number>) =>
      until(`${JSON.stringify(expected)} in the house`, () =>
        levels.every((level, at) => Math.abs(level - (expected[at + 1] ?? 0)) < 0.01),
      ),
  };
}

function listenToOsc(port: number) {
  const dump = startChild('oscdump', ['-L', String(port)], { stdio: ['ignore', 'pipe', 'ignore'] });
  let text = '';
  dump.stdout?.on('data', (more) => {
    text += more;
  });
  return { text: () => text, end: () => dump.kill() };
}
