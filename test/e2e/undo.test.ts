import assert from 'node:assert/strict';
import path from 'node:path';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { startTavolen } from '../support/app';
import { addCue, dragGrip, type Entries, enter, typeNumber } from '../support/build-cues';
import { makeMedia } from '../support/media';
import { newProject, runMenu, saveShow } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

/** What undo leaves alone: what is selected, and what others find out about the files. */
const LEFT_ALONE = [
  ...['selectedMixerOutputNumber', 'selectedOutput'],
  ...['analyzedAt', 'nativeAudioPreparationPlan', 'nativeHybridDurationSource'],
];

/** The cues of all lists, as the file has them once the show is saved. */
async function save(page: Page, file: string): Promise<unknown> {
  const { cuelists } = JSON.parse(await saveShow(page, file), (name, value) => {
    const isEmpty = name === 'mixer' && Object.keys(value).length === 0;
    return isEmpty || LEFT_ALONE.includes(name) ? undefined : value;
  });
  return cuelists.map(({ cues }: { cues: unknown }) => cues);
}

test('a show that is built by hand is undone to its beginning, change by change, and redone', async (t) => {
  const file = path.join(temporaryFolder(), 'built.tavl');
  const [rain, storm] = await Promise.all(
    [2, 3].map((seconds) => makeMedia({ type: 'wav', seconds, sound: ['steady'] })),
  );
  assert.ok(rain && storm);
  const app = await startTavolen({ dialogs: [file, storm] });
  t.after(app.close);
  const page = await newProject(app);

  const row = (at: number) => page.locator('.cue-row').nth(at);
  const name = (at: number) => row(at).locator('.cue-name-text');
  const strip = (part: string) => page.locator(`[data-output="3"] ${part}`);
  const tab = (text: string) => page.getByRole('tab', { name: text, exact: true }).click();
  /** The cue has this length, and the rest that is found out about its file as well. */
  const isRead = async (length: string) => {
    await row(0).locator('.cue-duration', { hasText: length }).waitFor();
    const isInspected = async () => /"status": ?"complete"/.test(await saveShow(page, file));
    await until('the facts of its file', isInspected);
  };
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };

  type Change = () => Promise<unknown>;
  const add = (type: string) => () => addCue(page, type, {});
  const click = (selector: string) => () => page.locator(selector).click();
  const set = (entries: Entries) =>
    Object.entries(entries).map(
      ([id, entry]) =>
        () =>
          enter(page, id, entry),
    );
  const changes: readonly Change[] = [
    add('Audio'),
    async () => {
      // Each letter is stored at once.
      await page.locator('#propName').fill('');
      await page.keyboard.type('Rain');
      await press('Enter');
      // What is given up is no change, and neither is a fader that is moved back.
      await page.locator('#propName').press('End');
      await page.keyboard.type('!');
      await press('Escape');
    },
    async () => {
      await enter(page, 'propFile', rain);
      await isRead('00:02');
    },
    async () => {
      await page.locator('#propFileBrowse').click();
      await isRead('00:03');
    },
    ...set({ propPreWait: '2', propPostWait: '3', propContinue: 'Follow' }),
    () => page.locator('#propColor').fill('#ff0000'),
    click('#propArmed'),
    click('#statusEnabledToggle'),
    () => page.locator('#statusColorPicker').fill('#00ff00'),
    ...set({ propHotCueEnabled: true }),
    async () => {
      await page.locator('#propHotCueCapture').click();
      await press('F9');
    },
    click('#propHotCueClear'),
    ...set({
      propClockTriggerEnabled: true,
      propClockTriggerTime: '20:15',
      propClockTriggerPeriod: 'PM',
    }),
    click('#propClockDaySun'),
    ...set({ propOscTriggerEnabled: true, propTimecodeTriggerValue: '01:00' }),
    // The address goes with the number.
    ...set({ propNumber: '7', propOscAddress: '/rain' }),
    ...set({ propAudioActionType: 'Duck Audio', propDuckLevelDb: '-9', propDuckTime: '1.5' }),
    ...set({ propCueLoopEnabled: true }),
    click('#propCueLoopEnabled'),
    () => dragGrip(page, 'in', 0.3),
    () => page.getByRole('button', { name: 'Gain +' }).click(),
    async () => {
      await tab('Mixer');
      await page.locator('#mixerSourceDb').focus();
      await press('ArrowLeft', 'ArrowLeft', 'ArrowLeft');
      await strip('.output-fader').focus();
      await press('ArrowDown', 'ArrowUp');
    },
    () => typeNumber(page.locator('#mixerAssignLeft'), '3'),
    async () => {
      const box = await strip('.output-fader').boundingBox();
      assert.ok(box);
      const x = box.x + box.width / 2;
      await page.mouse.move(x, box.y + box.height * 0.15);
      await page.mouse.down();
      await page.mouse.move(x, box.y + box.height * 0.6, { steps: 5 });
      await page.mouse.up();
    },
    () => typeNumber(strip('.output-db'), '-6'),
    () => typeNumber(strip('.source-left'), '1'),
    async () => {
      await strip('.out-name').dblclick();
      await page.keyboard.type('Stage');
      await press('Enter');
    },

    add('Fade'),
    ...set({ propActionCueId: '7' }),
    click('#propActionClear'),
    ...set({ propControlFadeTime: '4', propControlFadeDb: '-20' }),
    add('Hold'),
    ...set({ propDuration: '5', propNotes: 'Wait for the light' }),
    add('OSC'),
    ...set({ propOscActionMessage: '/go' }),
    add('MIDI'),
    ...set({ propMidiActionChannel: '3', propMidiActionNote: 'C2', propMidiActionVelocity: '90' }),
    add('Timecode'),
    ...set({
      propTimecodeActionRate: '30',
      propTimecodeActionFrom: '3',
      propTimecodeActionTo: '5',
    }),
    add('Video'),
    async () => {
      await tab('Routing');
      await page.getByLabel('Duplicate to Zones').check();
    },
    add('Group'),
    ...set({ propGroupPlaybackMode: 'Playlist', propGroupLoopEnabled: 'On' }),
    () => name(1).dragTo(name(7)),
    async () => {
      await name(0).dblclick();
      await page.keyboard.type('Storm');
      await press('Enter');
    },
    async () => {
      await row(2).click({ modifiers: ['Shift'] });
      await enter(page, 'propPreWait', '9');
    },
    async () => {
      await row(1).click();
      await runMenu(page, 'copy');
      await runMenu(page, 'paste');
    },
    async () => {
      await page.getByRole('button', { name: 'Show', exact: true }).click();
      await page.getByPlaceholder('Cue notes').fill('Softly');
    },
  ];

  const states = [await save(page, file)];
  for (const change of changes) {
    await change();
    states.push(await save(page, file));
  }
  await press('Escape');
  const said = page.locator('#statusSaveState');
  for (const [step, state] of [...states.slice(0, -1).entries()].reverse()) {
    await runMenu(page, 'undo');
    const what = await said.innerText();
    assert.deepEqual(await save(page, file), state, `${what}, to step ${step}`);
  }
  for (const [step, state] of [...states.entries()].slice(1)) {
    await runMenu(page, 'redo');
    assert.deepEqual(await save(page, file), state, `${await said.innerText()}, to step ${step}`);
  }
});
