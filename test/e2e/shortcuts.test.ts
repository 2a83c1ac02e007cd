/*
 * Works the running application by key, pointer and MIDI and checks what each input sets off,
 * mostly by counting messages in the log drawer. In the first test the expected numbers of started
 * cues build on each other from 1 to 4, and a further one must come by MIDI, so its steps can't be
 * reordered or dropped alone. The second test takes the same menu first through a text field and
 * then through the cue list.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { startTavolen } from '../support/app';
import { newProject, startWithShow } from '../support/steps';
import { until, untilEqual } from '../support/until';

const LOOPBACK = 'Tavolen Loopback';

test('each press of a key or a pad is one command, whatever has the focus', async (t) => {
  // They are still running when the test ends.
  const cues = Array.from({ length: 5 }, () => ({ type: 'Hold', duration: '10:00' }));
  const [app, page] = await startWithShow({ cues });
  t.after(app.close);
  const { keyboard } = page;
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  const logged = (text: string) => page.locator('#drawer > *', { hasText: text });
  const hold = async (key: string) => {
    // Playwright marks a key that goes down again without coming up as a repeat, so this is one
    // long press with nine repeats, not ten presses.
    for (let times = 0; times < 10; times += 1) await keyboard.down(key);
    await keyboard.up(key);
  };
  await page.locator('.cue-row').first().click();

  // The browser would press Stop again when the held blank is released.
  await press('Stop');
  await logged('Stopped all cues').waitFor();
  await hold(' ');
  await untilEqual(() => logged('Starting cue').count(), 1);
  await hold('Escape');
  await untilEqual(() => page.getByRole('dialog').count(), 1);
  await keyboard.press('Escape');
  for (const menu of ['File', 'Control']) {
    await press(menu);
    await keyboard.press('Escape');
    await untilEqual(() => page.locator('[role=menu]:visible').count(), 0);
    await keyboard.press('Escape');
  }

  // The pointer is done with the box, so the blank is GO.
  await page.locator('.cue-row').nth(1).click();
  // Two clicks leave the box as it was, but with the focus. A blank that still reached it would
  // uncheck it, which the assertion below would notice.
  await page.getByLabel('Enabled:').click();
  await page.getByLabel('Enabled:').click();
  await keyboard.press(' ');
  await untilEqual(() => logged('Starting cue').count(), 2);
  assert.ok(await page.getByLabel('Enabled:').isChecked());

  // Nobody can write there, so it keeps no GO from the show.
  await page.getByRole('tab', { name: 'Automation', exact: true }).click();
  // Without force, Playwright would wait for the field to be enabled and uncovered before it
  // clicked.
  await page.locator('#propHotCueKey').click({ force: true });
  await keyboard.press(' ');
  await untilEqual(() => logged('Starting cue').count(), 3);

  // An open list takes the keys that choose there, and Delete means no cue.
  await page.locator('#propClockTriggerPeriod').click();
  for (const key of ['ArrowDown', 'Delete', ' ']) await keyboard.press(key);
  await untilEqual(() => logged('Starting cue').count(), 4);
  assert.equal(await page.locator('.cue-row').count(), 5);
  await page.locator('#propClockTriggerTime').click();
  // The list isn't clicked here: keys alone, pressed from the time field on, must end with "pm"
  // chosen in it.
  for (const key of ['Tab', 'ArrowDown', 'End', 'Enter']) await keyboard.press(key);
  assert.equal(await page.locator('#propClockTriggerPeriod').inputValue(), 'pm');

  const browser = await page.context().newCDPSession(page);
  // The event carries an Arabic letter as its key but the place of S as its code, with Ctrl held,
  // which is 2 in the DevTools protocol. Saving therefore can't depend on the Latin letter.
  const arabicS = { key: 'س', code: 'KeyS', modifiers: 2 };
  await browser.send('Input.dispatchKeyEvent', { type: 'keyDown', ...arabicS });
  await logged('Saved show to').waitFor();

  await page.locator('.cue-row').nth(4).click();
  await page.evaluate(async (deviceId) => {
    const go = { type: 'note', channel: 1, number: 60, deviceId };
    await PageBridge.saveSettings({ shortcuts: { midi: { go } } });
  }, LOOPBACK);
  await until('GO by MIDI', async () => {
    // 0x90 is note-on for the first MIDI channel and 60 is the note, as in the shortcut just
    // saved. Each round sends the message again, so more than one cue may start, and the check
    // asks for more than 4 instead of exactly 5.
    await page.evaluate((id) => PageBridge.midiSendMessage(id, [0x90, 60, 100]), LOOPBACK);
    return (await logged('Starting cue').count()) > 4;
  });
});

test('the Edit menu edits the text that is being written, else the cues', async (t) => {
  const app = await startTavolen();
  t.after(app.close);
  const page = await newProject(app);
  const edit = async (entry: string) => {
    await page.locator('#customEditMenuBtn').click();
    await page.getByRole('menuitem', { name: entry }).click();
  };
  // Two cues are there so that a Delete or Paste that missed the text would change their number.
  for (const button of ['Hold', 'Hold', 'Show']) {
    await page.getByRole('button', { name: button, exact: true }).click();
  }
  const notes = page.getByPlaceholder('Cue notes');
  await notes.fill('rain');
  // Cut empties the field and the two pastes fill it twice, so "rain" becomes "rainrain".
  for (const entry of ['Select All', 'Cut', 'Paste', 'Paste']) await edit(entry);
  await untilEqual(() => notes.inputValue(), 'rainrain');
  for (const entry of ['Select All', 'Delete']) await edit(entry);
  await untilEqual(() => notes.inputValue(), '');
  assert.equal(await page.locator('.cue-row').count(), 2);

  // The click takes the focus out of the text, so the same entries now act on a cue, and a third
  // row appears.
  await page.locator('.cue-row').first().click();
  for (const entry of ['Copy', 'Paste']) await edit(entry);
  await page.locator('.cue-row').nth(2).waitFor();
});
