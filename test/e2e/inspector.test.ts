/*
 * Edits cues through the inspector and checks the result in the fields, in the table and in the
 * saved file. Each test starts an application of its own, either from a show handed over directly
 * or from a file that can be saved and read again. The cases turn on which cue an entry belongs
 * to: text must reach the cue for which it was begun, even when GO, an undo or a file dialog comes
 * in between. Because the page answers late, many checks poll until the expected value is there.
 */
import assert from 'node:assert/strict';
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { type RunningTavolen, startTavolen } from '../support/app';
import { typeNumber } from '../support/build-cues';
import { makeMedia } from '../support/media';
import { drawn, runMenu, saveShow, selectCue, startWithShow } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { until, untilEqual } from '../support/until';

const TYPES = [
  'Audio',
  'Video',
  'Group',
  'Hold',
  'OSC',
  'MIDI',
  'Timecode',
  'Play',
  'Pause',
  'Stop',
  'Fade',
  'Release',
  'Section',
];

const openTab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true }).click();

async function save(page: Page, file: string): Promise<Record<string, unknown>[]> {
  // Returns only the cues of the saved show. Whoever needs the cuelists has to read the file.
  return JSON.parse(await saveShow(page, file)).cues;
}

async function startWithFile(cues: object[]): Promise<[RunningTavolen, Page, string]> {
  const file = path.join(temporaryFolder(), 'show.tavl');
  // The show is written to a known path and opened from the command line, so saving goes back to
  // the same file. The wait for the message keeps a test from typing before the cues are there.
  writeFileSync(file, JSON.stringify({ cues }));
  const app = await startTavolen({ args: [file] });
  const page = await app.page('workspace');
  await page.getByText('Show loaded').waitFor();
  return [app, page, file];
}

test('a name that is typed changes that name alone, unless Escape is pressed, and what is typed is in the file before its field is left', async (t) => {
  // Each type gets the same fields, whether it uses them or not, along with a length of 90.4 that
  // 01:30 cannot express and an unknown field in startRules. Anything dropped or rounded on the
  // way shows up in the comparison.
  const cues = TYPES.map((type, at) => ({
    id: `cue-${type}`,
    number: `${at + 1}`,
    name: `My ${type}`,
    type,
    duration: '01:30',
    durationSeconds: 90.4,
    preWait: '2.5',
    audioOutput: 'of-another-machine',
    startRules: { fadeInEnabled: true, fadeOutEnabled: true, fadeOutTime: '4', own: 1 },
  }));
  const [app, page, file] = await startWithFile(cues);
  t.after(app.close);
  // The first save is the basis for comparison, as the application may write a show differently
  // from the short form above.
  let before = await save(page, file);
  for (const [at, type] of TYPES.entries()) {
    await selectCue(page, `My ${type}`);
    await page.locator('#propName').press('End');
    await page.keyboard.type('!');
    // The field still has the focus here, so the save itself has to take over what was typed.
    const after = await save(page, file);
    // Only the edited row may differ, and only in its name. Since before moves on each round, a
    // change to any other cue fails at the type that caused it.
    const expected = before.map((cue, row) => (row === at ? { ...cue, name: `My ${type}!` } : cue));
    assert.deepEqual(after, expected, type);
    before = after;
  }

  await selectCue(page, 'My Audio!');
  // In each field the last character is deleted and Escape must bring it back, so the file stays
  // the same.
  for (const field of ['#propNumber', '#propName', '#propDuration', '#propPreWait']) {
    await page.locator(field).press('End');
    await page.keyboard.press('Backspace');
    await page.keyboard.press('Escape');
  }
  assert.deepEqual(await save(page, file), before, 'Escape');
  await page.locator('#propName').press('End');
  await page.keyboard.type('?');
  await page.getByRole('button', { name: 'File', exact: true }).click();
  // The first Escape belongs to the open menu and must leave the typed text alone. The second one
  // goes to the field.
  await page.keyboard.press('Escape');
  assert.equal(await page.locator('#propName').inputValue(), 'My Audio!?', 'Escape in a menu');
  await page.keyboard.press('Escape');

  await selectCue(page, 'My Fade!');
  await openTab(page, 'Automation');
  const fadeTime = page.locator('#propControlFadeTime');
  // Minutes and seconds are accepted and turned into seconds: 1:30 becomes 90.0.
  await typeNumber(fadeTime, '1:30');
  // Meant as GO or Pause, or begun and left.
  for (const slip of [' ', 'p', '-']) await typeNumber(fadeTime, slip);
  assert.equal(await fadeTime.inputValue(), '90.0');
  // A full-width digit, first composed and then committed, as an input method does it. The field
  // has to turn it into a plain 6.
  const composed = { text: '６', selectionStart: 1, selectionEnd: 1 };
  const browser = await page.context().newCDPSession(page);
  await fadeTime.click();
  await browser.send('Input.imeSetComposition', composed);
  await browser.send('Input.insertText', composed);
  assert.equal(await fadeTime.inputValue(), '6', 'on a Japanese keyboard');
  await fadeTime.fill('');
  // As Arabic keyboards have them.
  await page.keyboard.type('٧,٥');
  // The Arabic digits and the comma must arrive in the file as the number 7.5, not as text, and
  // the field then shows the same value.
  const saved = (await save(page, file)).find(({ type }) => type === 'Fade');
  assert.equal(saved?.fadeGainTime, 7.5);
  assert.equal(await fadeTime.inputValue(), '7.5');

  await page.locator('.cue-list-tab').dblclick();
  await page.keyboard.type('Act 1');
  await save(page, file);
  // The name of the list is saved while it is still being edited, as no Enter was pressed.
  assert.equal(JSON.parse(readFileSync(file, 'utf8')).cuelists[0].name, 'Act 1');
});

test('what is typed stays with its cue while GO is pressed from outside', async (t) => {
  const userData = temporaryFolder();
  // Note 60 on channel 1 is bound to GO, which lets the test press GO without moving the focus out
  // of the field.
  const midi = { go: { type: 'note', channel: 1, number: 60 } };
  writeFileSync(path.join(userData, 'settings.json'), JSON.stringify({ shortcuts: { midi } }));
  const cues = ['1', '2', '3', '4', '5'].map((number) => ({
    number,
    name: `Hold ${number}`,
    type: 'Hold',
    duration: '10:00',
  }));
  const fade = { number: '6', name: 'Dim', type: 'Fade', actionCueId: '7' };
  const song = { number: '7', name: 'Song', type: 'Audio' };
  const [app, page] = await startWithShow({ cues: [...cues, fade, song] }, { userData });
  t.after(app.close);
  const go = async () => {
    const runs = () => page.locator('#statusRunningCount').innerText();
    const before = Number(await runs());
    await page.evaluate(() => PageBridge.midiSendMessage('Tavolen Loopback', [0x90, 60, 100]));
    // The holds last ten minutes, so none ends during the test and a higher count can only come
    // from this GO.
    await until('GO', async () => Number(await runs()) > before);
    // A pad that is pressed again at once counts as bouncing.
    await page.waitForTimeout(150);
  };
  const fieldOf = async (name: string, id: string) => {
    await selectCue(page, name);
    return page.locator(id).inputValue();
  };

  // Any note shows whether the application listens yet.
  await until('the MIDI input', () =>
    page.evaluate(async () => {
      let isHeard = false;
      const end = PageBridge.onMidiMessage(() => {
        isHeard = true;
      });
      // Note 1 is not bound to GO, so these attempts start nothing. A message can be lost before
      // the input is open, which is why until sends it again.
      await PageBridge.midiSendMessage('Tavolen Loopback', [0x90, 1, 100]);
      await new Promise((later) => setTimeout(later, 50));
      // Taken off again in every attempt, or the listeners would pile up.
      end();
      return isHeard;
    }),
  );
  await selectCue(page, 'Hold 1');
  await page.locator('#propName').fill('');
  await page.keyboard.type('First ');
  // GO selects Hold 2, but the name field stays with Hold 1 as long as it is being written in.
  // Both halves therefore end up in First of all, and only Enter lets the field go on to the next
  // cue.
  await go();
  await page.keyboard.type('of all');
  await page.keyboard.press('Enter');
  await until(
    'the next cue',
    async () => (await page.locator('#propName').inputValue()) === 'Hold 2',
  );
  await page.locator('#propNotes').focus();
  await page.keyboard.type('Wait ');
  await go();
  await page.keyboard.type('for the light');
  // The notes were begun on Hold 2 and finished after GO had moved on. Neither the cue before nor
  // the one after may have received any of them.
  assert.equal(await fieldOf('First of all', '#propNotes'), '');
  assert.equal(await fieldOf('Hold 2', '#propNotes'), 'Wait for the light');
  assert.equal(await fieldOf('Hold 3', '#propNotes'), '');

  // A letter chooses nothing in a list that was opened by the pointer, and the list is left.
  await page.locator('#propContinue').click();
  await page.keyboard.press('f');
  // Hold 4 and Hold 3 keep their names, so the letter was not written into them. Hold 3 is read
  // last because the next step renames the selected cue.
  assert.equal(await fieldOf('Hold 4', '#propName'), 'Hold 4');
  assert.equal(await fieldOf('Hold 3', '#propName'), 'Hold 3');

  // So does a press on a field beside the one in which is typed.
  await page.locator('#propName').fill('Third');
  await go();
  // By now GO has moved on, yet the switch must still act on the cue whose name is being typed.
  // Only Third may be shown as disabled.
  await page.locator('#propArmed').click();
  const switchedOff = page.locator('.disabled-cue-row .cue-name-text');
  await untilEqual(() => switchedOff.allInnerTexts(), ['Third']);

  // GO takes a number as it reads by then, and the next digit comes behind it.
  await selectCue(page, 'Dim');
  await openTab(page, 'Automation');
  // 900 seconds are 15 minutes. The time left then reads just under or at 15 minutes, so the
  // pattern takes both 14 and 15.
  await page.locator('#propControlFadeTime').fill('900');
  await go();
  await page.locator('.running-cue-total', { hasText: /-1[45]:/ }).waitFor();
  await page.keyboard.type('5');
  // The number was used for GO but not rewritten in the field, so the next digit makes 9005.
  assert.equal(await page.locator('#propControlFadeTime').inputValue(), '9005');
  await page.keyboard.press('Escape');
  await selectCue(page, 'Hold 4');

  // The same beside the list, where the title says whose notes these are.
  const title = page.locator('#selectedCueName');
  await page.getByRole('button', { name: 'Show', exact: true }).click();
  await page.getByPlaceholder('Cue notes').fill('Too late');
  await go();
  // Selection has moved to Hold 5, but the title has to name the cue whose notes are still open.
  // Escape ends the writing and lets the title follow.
  assert.equal(await title.textContent(), '4 · Hold 4');
  await page.keyboard.press('Escape');
  await untilEqual(() => title.textContent(), '5 · Hold 5');
});

test('several cues are visited without a change, take one entry and give it back', async (t) => {
  const cues = [
    { number: '1', name: 'A', type: 'Audio', preWait: '00:02', audioOutput: 'left' },
    { number: '2', name: 'B', type: 'Audio', preWait: '00:05', audioOutput: 'right', armed: false },
    { number: '3', name: 'C', type: 'Audio', startRules: { hotCueEnabled: true, hotCueKey: 'Q' } },
  ];
  const [app, page, file] = await startWithFile(cues);
  t.after(app.close);
  // Taken before anything is touched, and compared at the very end to show that one undo restores
  // the file as well.
  const before = await save(page, file);
  await selectCue(page, 'A');
  await page
    .locator('.cue-row')
    .nth(2)
    .click({ modifiers: ['Shift'] });

  for (const tab of ['General', 'Automation', 'Routing', 'Cue Editor']) {
    await openTab(page, tab);
    // Only fields that are enabled and on the open tab count. Hidden ones are skipped below, as
    // they cannot take the focus.
    const enabled = '.tab-content.is-shown :is(input, select, textarea):enabled';
    for (const field of await page.locator(enabled).all()) {
      if (!(await field.isVisible())) continue;
      await field.focus();
      // No shortcut, and nothing for the field either.
      await page.keyboard.press('F8');
      await page.keyboard.press('Tab');
    }
  }
  // Going through every field with several cues selected must not write their shared or empty
  // display back as a change.
  assert.match(await page.locator('#statusSaveState').innerText(), /Saved/);

  await openTab(page, 'General');
  const delay = page.locator('#propPreWait');
  // The delays differ, so the field stays empty and says so in its placeholder instead of showing
  // one of them.
  await untilEqual(() => delay.getAttribute('placeholder'), 'Multiple Values');
  await delay.focus();
  await page.keyboard.type('7');
  await page.keyboard.press('Enter');
  const delays = async () =>
    (await page.locator('.cue-row .cue-delay-in').allInnerTexts()).join(' ');
  await untilEqual(delays, '00:07 00:07 00:07');
  await page.keyboard.press('Control+z');
  // One undo returns three different values, 2, 5 and none, so the entry counts as a single step
  // but remembers each cue.
  await untilEqual(delays, '00:02 00:05 00:00');
  assert.deepEqual(await save(page, file), before);
});

test('undo and redo go back in the text that is written, and elsewhere in the show', async (t) => {
  const cues = [1, 2, 3].map((seconds) => ({
    ...{ number: `${seconds}`, name: `Fade ${seconds}`, type: 'Fade', fadeGainTime: seconds },
  }));
  const osc = { number: '4', name: 'Lights', type: 'OSC' };
  const [app, page] = await startWithShow({ cues: [...cues, osc] });
  t.after(app.close);
  const name = page.locator('#propName');
  const message = page.locator('#propOscActionMessage');
  // The key and the menu entry take different routes to the same undo, so the loop below puts both
  // through the same steps.
  const ways = {
    key: (step: 'undo' | 'redo') =>
      page.keyboard.press(step === 'undo' ? 'Control+z' : 'Control+y'),
    menu: (step: 'undo' | 'redo') => runMenu(page, step),
  };

  for (const [way, go] of Object.entries(ways)) {
    await selectCue(page, 'Fade 1');
    await openTab(page, 'General');
    await name.press('End');
    await page.keyboard.type(`by ${way}`);
    await page.keyboard.press('Enter');
    await openTab(page, 'Automation');
    await selectCue(page, 'Lights');
    await message.click();
    // Nothing has been typed here yet, so this undo must not reach back to the new name of Fade 1.
    // That the cue is still found by that name further down proves it.
    await go('undo');
    await page.keyboard.type('/');
    await go('undo');
    await untilEqual(() => message.inputValue(), '');
    await go('redo');
    await untilEqual(() => message.inputValue(), '/');
    await go('undo');
    await untilEqual(() => message.inputValue(), '');
    await selectCue(page, 'Fade 3');
    await openTab(page, 'General');
    await untilEqual(() => name.inputValue(), 'Fade 3');
    await selectCue(page, `Fade 1by ${way}`);
    await name.press('End');
    // One Backspace for each added character restores Fade 1, the name that the next round looks
    // for.
    for (const _ of `by ${way}`) await page.keyboard.press('Backspace');
    await page.keyboard.press('Enter');
  }

  const seconds = async () => {
    const all: string[] = [];
    for (const { name } of cues) {
      // Selecting a row also takes the focus out of the field, which decides what the next undo
      // applies to.
      await selectCue(page, name);
      all.push(await page.locator('#propControlFadeTime').inputValue());
    }
    return all.join(' ');
  };
  await openTab(page, 'Automation');
  await selectCue(page, 'Fade 1');
  await page
    .locator('.cue-row')
    .nth(2)
    .click({ modifiers: ['Shift'] });
  await drawn(page);
  await page.locator('#propControlFadeTime').click();
  await page.keyboard.type('2.5');
  await page.keyboard.press('Tab');
  // Tab has moved the focus to the next field, so these two undos concern the text there and leave
  // the show alone. All three times stay at 2.5.
  await ways.key('undo');
  await ways.menu('undo');
  await drawn(page);
  assert.equal(await seconds(), '2.5 2.5 2.5');
  // Now that rows have been selected, undo reaches the show and gives each cue its own time back
  // in one step.
  await ways.key('undo');
  assert.equal(await seconds(), '1.0 2.0 3.0');
  await ways.menu('redo');
  assert.equal(await seconds(), '2.5 2.5 2.5');
});

test('cues of a list that is out of sight are checked, too, and a problem leads there', async (t) => {
  const hold = { number: '1', name: 'Pause', type: 'Hold', duration: '00:01' };
  const cuelists = [
    { id: 'a', name: 'Act 1', cues: [hold] },
    {
      id: 'b',
      name: 'Act 2',
      cues: [
        {
          number: '2',
          name: 'Storm',
          type: 'Audio',
          file: '/gone/storm.wav',
          audioOutput: 'attic',
        },
        { number: '3', name: 'Again', type: 'Play', actionCueId: '2' },
        { number: '4', name: 'Beam', type: 'Laser' },
        { number: '5', name: 'Calm', type: 'Play', actionCueId: '1' },
      ],
    },
  ];
  // Act 1 is the active list, so the cues with problems start out of sight.
  const [app, page] = await startWithShow({ cuelists, activeCuelistId: 'a' });
  t.after(app.close);
  // Of the storm, file and output are missing.
  await page.locator('#statusCueProblems').getByText('3').click();
  await page.getByRole('tab', { name: '⚠ Act 2' }).waitFor();
  assert.equal(await page.getByRole('tab', { name: '⚠ Act 1' }).count(), 0);
  const problems = page.locator('#cueProblemsPanel .problem-rows');
  await problems.getByRole('heading', { name: 'Act 2' }).waitFor();
  // The entry names cue 2 but belongs to the Play cue that targets it. The click therefore has to
  // open Act 2 and select Again, not Storm.
  await problems.getByText('2 (Storm) can’t play: Missing file: /gone/storm.wav').click();
  await page.locator('.cue-row.selected').getByText('Again').waitFor();
});

test('every problem is listed with the way to it, and goes with its cause', async (t) => {
  const file = await makeMedia({ type: 'wav', seconds: 2, sound: [440] });
  const cues = [
    { id: 'group', number: '1', name: 'Folded', type: 'Group', collapsed: true },
    { number: '2', name: 'Song', type: 'Audio', parentId: 'group', level: 1 },
    { number: '3', name: 'Fade', type: 'Fade' },
  ];
  // The answer comes 300 ms late, which leaves time to select another cue while the dialog is
  // still open.
  const dialogs = [{ answer: file, afterMs: 300 }];
  const [app, page] = await startWithShow({ cues }, { dialogs });
  t.after(app.close);
  const counter = page.locator('#statusCueProblems');
  // The song has no source and the fade has no target.
  await counter.getByText('2').waitFor();
  await counter.click();
  const problems = page.locator('#cueProblemsPanel .problem-rows');
  // The song lies in a folded group, so the click also has to bring its row into view.
  await problems.getByText('No audio source assigned').click();
  await page.locator('.cue-row.selected').getByText('Song').waitFor();

  // The file is for the cue for which it was asked.
  await page.locator('#propFileBrowse').click();
  await problems.getByText('No Action target assigned').click();
  await counter.getByText('1').waitFor();
  // The late answer gave the song its file, which leaves one problem, and nothing of it may land
  // in the fade that is selected now.
  assert.equal(await page.locator('#propActionCueId').inputValue(), '');
  await page.locator('#propActionCueId').focus();
  // Typing the number of the song picks it as the target. With the last problem gone, the counter
  // hides.
  await page.keyboard.type('2');
  await counter.waitFor({ state: 'hidden' });
  await selectCue(page, 'Song');
  await until(
    'its length',
    async () => (await page.locator('#propDuration').inputValue()) === '00:02',
  );
  // The Fade cue goes with its new number. Once it has none, nothing leads there.
  const number = page.locator('#propNumber');
  // The fade points to the song itself rather than to its number, so its row must read 4 (Song)
  // without being edited.
  await number.fill('4');
  await number.press('Enter');
  await page.locator('.cue-row').getByText('4 (Song)').waitFor();
  await number.fill('');
  await number.press('Enter');
  await counter.getByText('1').waitFor();

  await page.keyboard.press('Control+Shift+F12');
  await page.getByText('Lifecycle diagnostics copied to clipboard.').waitFor();
  const text = await page.locator('.diagnostics-text').inputValue();
  // [\s\S] also matches line breaks, so the two headings may be far apart but must come in this
  // order.
  assert.match(text, /=== Tavolen Lifecycle ===[\s\S]*=== Native Audio Preparation ===/);
});
