/** A gala with cues of every type, built through the pages alone. */
import type { Page } from 'playwright-core';
import type { RunningTavolen } from './app';
import { addCue, choose, dragGrip, typeNumber } from './build-cues';
import { makeMedia } from './media';
import { changeSettings, clickAndSee, leaveBy, runMenu, selectCue } from './steps';
import { until } from './until';

/** The MIDI pad: what is sent there comes back. */
const PAD = 'Tavolen Loopback';

export interface Ports {
  /** Where the show hears OSC, and where its lights do. */
  show: number;
  lights: number;
}

/** Sets up sound, a second display with a mask, OSC and the pad in the settings window. */
export async function setUpDevices(
  app: RunningTavolen,
  workspace: Page,
  ports: Ports,
): Promise<void> {
  await runMenu(workspace, 'settings');
  const page = await app.page('settings');
  const open = (name: string) => clickAndSee(page.locator(`[data-page="${name}"]`));
  const press = (name: string) => clickAndSee(page.getByRole('button', { name, exact: true }));
  const field = (label: string) => page.getByLabel(label, { exact: true });

  await open('audio');
  await clickAndSee(page.getByRole('button', { name: '+ Add' }).first());
  await field('Profile Name').fill('House');
  await choose(field('Device'), 'house');

  await open('video');
  await press('+ Add Output');
  await field('Profile Name').fill('Side');
  await page.getByRole('button', { name: 'Zone or Mask' }).last().click();
  await press('Mask');
  // A mask cuts the zones that stand behind it in the list, so it is dragged before them.
  const layers = page.locator('.layer-row');
  await layers.nth(2).dragTo(layers.nth(1), { targetPosition: { x: 60, y: 3 } });

  await open('network');
  await field('Profile Name').fill('Lights');
  await field('Input Port').fill(String(ports.show));
  await field('Send OSC').check();
  await field('Output Port').fill(String(ports.lights));
  // The desk stands on this machine, whose address may be a public one.
  const here = await page.locator('.ip-address', { hasText: /^\d/ }).innerText();
  await field('Allowed Devices').selectOption('manual');
  await field('Allowed IPs').fill(`${here}\n127.0.0.1`);

  await open('control');
  await field('Name').fill('Pad');
  await field('MIDI Input').selectOption(PAD);
  await field('MIDI Output').selectOption(PAD);
  await field('Send MIDI').check();

  await changeSettings(workspace, () => leaveBy(page, 'OK'));
}

/** A cue that tells the lights something, by which it can be seen that it ran. */
const light = (address: string) => ({
  propOscActionProfile: 'Lights',
  propOscActionMessage: address,
});

export async function buildCues(page: Page): Promise<void> {
  // Of the rain the second half is silent, which its loop leaves out.
  const encoding = ['-af', "volume=0:enable='gte(t,1)'"];
  const sound = ['steady', 'steady'] as const;
  const [song, rain, film] = await Promise.all([
    makeMedia({ type: 'wav', seconds: 600, sound }),
    makeMedia({ type: 'wav', seconds: 2, sound, encoding }),
    makeMedia({ type: 'mp4', seconds: 60, picture: '#ff0000' }),
  ]);
  const inHouse = (name: string, file: string) => ({
    propNumber: name,
    propName: name,
    propFile: file,
    propAudioOutput: 'House',
  });
  const add = (type: string, entries = {}) => addCue(page, type, entries);
  const act = (type: string, target: string, entries = {}) =>
    add(type, { propActionCueId: target, ...entries });

  await add('Section', { propName: 'Act one' });
  await add('Audio', inHouse('Song', song));
  await page.getByRole('tab', { name: 'Mixer' }).click();
  await typeNumber(page.locator('[data-output="3"] .source-left'), '1');
  await add('Audio', {
    ...inHouse('Speech', song),
    propAudioActionType: 'Duck Audio',
    propDuckLevelDb: '-12',
    propDuckTime: '0.2',
  });
  await act('Stop', 'Speech');
  await act('Fade', 'Song', { propControlFadeTime: '0.3', propControlFadeDb: '-20' });
  for (const type of ['Pause', 'Play', 'Stop']) await act(type, 'Song');

  await add('Audio', { ...inHouse('Rain', rain), propCueLoopEnabled: true });
  await page.locator('#cueEditorWaveform[title*="Native Media Engine"]').waitFor();
  await dragGrip(page, 'out', 0.4);
  await page.getByRole('button', { name: 'Gain +' }).click();
  const point = await page.locator('.gain-point').getAttribute('data-grip');
  await dragGrip(page, point ?? '', 0.2, 0.75);
  await act('Release', 'Rain');
  await add('Video', { propFile: film, propVideoOutput: 'Side' });

  await addGroup(page, 'All', 'Audio', [inHouse('Left', song), inHouse('Right', song)]);
  await addGroup(page, 'Playlist', 'OSC', [light('/row/1'), light('/row/2')]);
  await addGroup(page, 'Random', 'OSC', [light('/any/1'), light('/any/2')]);
  await add('MIDI', { propMidiActionProfile: 'Pad' });
  await add('Timecode');
}

/** The first child is dragged into the group; the next are added beside it. */
export async function addGroup(
  page: Page,
  mode: string,
  type: string,
  [first = {}, ...others]: readonly Record<string, string>[],
): Promise<void> {
  await addCue(page, 'Group', { propName: mode, propGroupPlaybackMode: mode });
  await addCue(page, type, { ...first, propName: `First of ${mode}` });
  const row = (name: string) => page.locator('.cue-name-text').getByText(name, { exact: true });
  await row(`First of ${mode}`).dragTo(row(mode));
  for (const child of others) await addCue(page, type, child);
  await selectCue(page, mode);
}

/**
 * Cues that start by triggers. They stand in a list of their own, which isn't shown while the show
 * runs.
 */
export async function buildTriggeredCues(page: Page): Promise<void> {
  await page.locator('#addCueListTab').click();
  await addCue(page, 'OSC', {
    ...light('/by/timecode'),
    propTimecodeTriggerEnabled: true,
    propTimecodeTriggerValue: '01:00:00:10',
  });
  await addCue(page, 'OSC', {
    ...light('/by/osc'),
    propOscTriggerEnabled: true,
    propOscAddress: '/rain',
  });
  await addCue(page, 'OSC', {
    ...light('/by/clock'),
    propClockTriggerEnabled: true,
    propClockTriggerTime: '08:00:00',
    propClockDaySat: true,
  });
  await addCue(page, 'OSC', { ...light('/by/key'), propHotCueEnabled: true });
  await page.locator('#propHotCueCapture').click();
  await page.keyboard.press('F9');

  await addCue(page, 'OSC', {
    ...light('/by/pad'),
    propMidiTriggerEnabled: true,
    propMidiProfile: 'Pad',
  });
  await page.locator('#propMidiCapture').click();
  await until('the learnt pad', async () => {
    await page.evaluate((id) => PageBridge.midiSendMessage(id, [0x90, 60, 100]), PAD);
    return (await page.locator('#propMidiAssignment').inputValue()).includes('Note 60');
  });
}

/** The log may be out of sight. */
export async function logged(page: Page, text: string): Promise<void> {
  await page.locator('#drawer > *', { hasText: text }).first().waitFor({ state: 'attached' });
}
