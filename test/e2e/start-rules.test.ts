import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import type { StartRules } from '../../app/morvane-core/control/start-rules';
import { freePorts, openOscPeer } from '../support/network';
import { setClock } from '../support/page-clock';
import { changeSettings, leaveBy, selectCue, startWithShow } from '../support/steps';
import { until, untilEqual } from '../support/until';

const LOOPBACK = 'Tavolen Loopback';
const midi = {
  profiles: [{ id: 'pads', inputId: LOOPBACK, inputName: LOOPBACK, outputId: LOOPBACK }],
};

const hold = (name: string, startRules: StartRules = {}) => ({
  number: name,
  name,
  type: 'Hold',
  duration: '10:00',
  durationSeconds: 600,
  stopFadeEnabled: false,
  startRules,
});

const timecode = {
  number: 'Timecode',
  name: 'Timecode',
  type: 'Timecode',
  timecodeSource: 'internal',
  timecodeFrameRate: '25',
  timecodeRangeFrom: '00:00:00:00',
  timecodeRangeTo: '01:00:00:00',
};

const EVERY_DAY = { mon: true, tue: true, wed: true, thu: true, fri: true, sat: true, sun: true };

const started = (page: Page) =>
  page.evaluate(() =>
    [...document.querySelectorAll('#drawer > *')].flatMap(
      ({ textContent }) => textContent?.match(/Starting cue (\S+)/)?.[1] ?? [],
    ),
  );

test('each kind of trigger starts its cue in a list that nobody sees', async (t) => {
  const [input = 0] = await freePorts(1);
  const device = await openOscPeer();
  t.after(device.end);
  const note = (number: number) => ({
    deviceId: '',
    deviceName: '',
    type: 'note',
    channel: 1,
    number,
  });
  const rules: Record<string, StartRules> = {
    Osc: { oscTriggerEnabled: true, oscAddress: '/rain' },
    Midi: { midiTriggerEnabled: true, midiProfileId: 'pads', midiAssignment: note(61) as never },
    Key: { hotCueEnabled: true, hotCueKey: 'F9' },
    Tc: { timecodeTriggerEnabled: true, timecodeTriggerValue: '00:00:00:10' },
    Clock: { clockTriggerEnabled: true, clockTriggerTime: '08:00:00', clockDays: EVERY_DAY },
  };
  const [app, page] = await startWithShow({
    cuelists: [
      { id: 'cl_1', name: 'Seen', cues: [hold('First'), hold('Second'), timecode] },
      {
        id: 'cl_2',
        name: 'Unseen',
        cues: Object.entries(rules).map(([name, rule]) => hold(name, rule)),
      },
    ],
    activeCuelistId: 'cl_1',
    projectSettings: {
      network: { profiles: [{ localIp: '127.0.0.1', osc: { inputPort: input } }] },
      control: { midi },
    },
  });
  t.after(app.close);
  const strike = () =>
    page.evaluate((id) => PageBridge.midiSendMessage(id, [0x90, 61, 100]), LOOPBACK);
  const isRunning = (name: string) =>
    until(`the cue ${name}`, async () => (await started(page)).includes(name));

  await selectCue(page, 'Timecode');
  await page.keyboard.press('Space');
  await selectCue(page, 'Second');
  await isRunning('Tc');
  await page.keyboard.press('F9');
  await isRunning('Key');
  device.send(input, '/rain');
  await isRunning('Osc');
  await until('the input of the pad', async () => {
    await strike();
    return (await started(page)).includes('Midi');
  });
  await setClock(page, '2026-03-14T07:59:59');
  await isRunning('Clock');
  const all = ['Timecode', 'Tc', 'Key', 'Osc', 'Midi', 'Clock'];
  assert.deepEqual(await started(page), all);
  const selected = page.locator('.cue-row.selected .cue-name-text');
  assert.deepEqual(await selected.allTextContents(), ['Second']);

  // Without outside triggers, what belongs to the machine itself still acts.
  await changeSettings(page, () =>
    page.evaluate(() =>
      PageBridge.saveSettings({
        control: { externalTriggers: { enabled: false } },
        confirmations: { stopAllRunningCues: false },
      }),
    ),
  );
  await page.keyboard.press('Escape');
  await page.getByText('Stopped all cues').waitFor({ state: 'attached' });
  device.send(input, '/rain');
  await strike();
  await page.keyboard.press('F9');
  await setClock(page, '2026-03-15T07:59:59');
  await selectCue(page, 'Timecode');
  await page.keyboard.press('Space');
  await until('four cues', async () => (await started(page)).length >= all.length + 4);
  const again = (await started(page)).slice(all.length);
  assert.deepEqual(again.sort(), ['Clock', 'Key', 'Tc', 'Timecode']);
});

test('running timecode starts each cue that it comes over once, and none where it is dragged', async (t) => {
  const label = (frame: number) =>
    `00:00:0${Math.floor(frame / 25)}:${String(frame % 25).padStart(2, '0')}`;
  const cues = Array.from({ length: 100 }, (_, i) =>
    hold(String(i + 1), { timecodeTriggerEnabled: true, timecodeTriggerValue: label(i + 1) }),
  );
  const dragged = { timecodeRangeFrom: '00:01:00:00', timecodeRangeTo: '00:02:00:00' };
  const below = Array.from({ length: 10 }, (_, i) =>
    hold(`Below ${i}`, {
      timecodeTriggerEnabled: true,
      timecodeTriggerValue: `00:01:${10 + 4 * i}:00`,
    }),
  );
  const [app, page] = await startWithShow({
    cues: [timecode, { ...timecode, ...dragged, number: 'Drag', name: 'Drag' }, ...cues, ...below],
  });
  t.after(app.close);
  await selectCue(page, 'Timecode');
  await page.evaluate(() => {
    document.getElementById('goBtn')?.click();
    const end = performance.now() + 300;
    while (performance.now() < end);
  });
  for (let pause = 0; pause < 10; pause += 1) {
    await page.waitForTimeout(200);
    await page.keyboard.press('p');
    await page.waitForTimeout(50);
    await page.keyboard.press('p');
  }
  await until('the last cue', async () => (await started(page)).includes('100'));
  const numbers = (await started(page)).slice(1).map(Number);
  assert.deepEqual(
    numbers.sort((a, b) => a - b),
    cues.map((_, i) => i + 1),
  );

  await selectCue(page, 'Drag');
  await page.keyboard.press('Space');
  const readout = page.locator('.running-timecode-readout');
  await readout.getByText('00:01:0').waitFor();
  const track = await page.locator('.running-timecode-seek-track').boundingBox();
  assert.ok(track);
  const { x, y, width, height } = track;
  const move = (part: number) => page.mouse.move(x + part * width, y + height / 2);
  await move(0.1);
  await page.mouse.down();
  for (let part = 0.1; part < 0.9; part += 0.02) await move(part);
  for (let part = 0.9; part > 0.1; part -= 0.02) await move(part);
  await page.mouse.up();
  // Behind the last place it goes on as usual.
  await untilEqual(async () => (await started(page)).slice(101), ['Drag', 'Below']);
  // The readout is drawn a moment later than the cue starts.
  const shown = (await readout.textContent()) ?? '';
  assert.ok(shown >= '00:01:09', `It started too early, at ${shown}.`);
});

test('a pad that is GO is learnt for a cue: it plays nothing, and one undo takes it back', async (t) => {
  const [app, page] = await startWithShow({
    cues: [
      hold('First', { hotCueEnabled: true, hotCueKey: 'F9' }),
      hold('Second', { midiProfileId: 'pads' }),
    ],
    projectSettings: { control: { midi } },
  });
  t.after(app.close);
  await page.evaluate(async (deviceId) => {
    const go = { type: 'note', channel: 1, number: 60, deviceId };
    await PageBridge.saveSettings({ shortcuts: { midi: { go } } });
  }, LOOPBACK);
  const strike = (...bytes: number[]) =>
    page.evaluate(
      ([id, ...bytes]) => PageBridge.midiSendMessage(String(id), bytes as number[]),
      [LOOPBACK, ...bytes],
    );
  const field = page.locator('#propMidiAssignment');
  const says = (text: string) =>
    until(text, async () => (await field.inputValue()).startsWith(text));

  await selectCue(page, 'Second');
  await page.getByText('Automation', { exact: true }).click();
  const capture = page.locator('#propMidiCapture');
  await capture.click();
  await says('Move MIDI control');
  // Another cue ends it.
  await selectCue(page, 'First');
  await says('Not Assigned');
  await capture.click();
  await says('Select MIDI Profile');
  await page.locator('#propMidiProfile').selectOption('pads');
  await says('Not Assigned');
  await selectCue(page, 'Second');
  await capture.click();
  await says('Move MIDI control');
  await strike(0x80, 60, 0);
  await strike(0x90, 60, 100);
  await says('Ch 1 / Note 60');
  await untilEqual(() => capture.textContent(), 'Capture');
  assert.deepEqual(await started(page), []);
  await page.getByText('Cue Second has Ch 1 / Note 60 now, as GO does').waitFor();
  await page.waitForTimeout(300);

  // A key that does something else already is refused, here and in the settings window.
  const key = page.locator('#propHotCueKey');
  for (const taken of ['Control+s', 'Delete', 'p']) {
    await page.locator('#propHotCueCapture').click();
    await untilEqual(() => key.inputValue(), 'Waiting for key...');
    await page.keyboard.press(taken);
    await untilEqual(() => key.inputValue(), 'Duplicate assignment');
  }
  // The next try starts no cue either.
  await page.keyboard.press('F9');
  await untilEqual(() => key.inputValue(), 'Duplicate assignment');
  await page.evaluate(() => PageBridge.openSettings('shortcuts'));
  const settings = await app.page('settings');
  const pause = settings.locator('[data-shortcut="midi.pause"]');
  await pause.getByRole('button', { name: 'Capture' }).click();
  await pause.getByText('Move MIDI control').waitFor();
  // Another choice of the device doesn't end it. Without one, the device of GO is heard.
  await settings.getByLabel('Device').selectOption('None');
  await pause.getByText('Move MIDI control').waitFor();
  await strike(0x90, 60, 100);
  await pause.getByText('Duplicate assignment').waitFor();
  const pauseKey = settings.locator('[data-shortcut="keyboard.pause"]');
  for (const taken of ['Space', 'F9']) {
    await pauseKey.getByRole('button', { name: 'Capture' }).click();
    await pauseKey.getByText('Press keys...').waitFor();
    await settings.keyboard.press(taken);
    await pauseKey.getByText('Duplicate assignment').waitFor();
  }
  assert.deepEqual(await started(page), []);
  await leaveBy(settings, 'Cancel');
  await page.waitForTimeout(300);
  await strike(0x90, 60, 100);
  await until('GO', async () => (await started(page)).length === 1);

  await selectCue(page, 'Second');
  await page.keyboard.press('Control+z');
  await says('Not Assigned');

  // Whoever presses a refused key again, or clicks elsewhere, has forgotten the capture.
  const captureKey = page.locator('#propHotCueCapture');
  await captureKey.click();
  for (const refused of ['F9', 'p']) {
    await page.keyboard.press(refused);
    await untilEqual(() => key.inputValue(), 'Duplicate assignment');
  }
  await page.keyboard.press('F9');
  await until('the cue of the key', async () => (await started(page)).length === 2);
  await captureKey.click();
  await page.locator('#propHotCueEnabled').click();
  await untilEqual(() => key.inputValue(), 'Waiting for key...');
  await page.locator('#propClockTriggerTime').click();
  await untilEqual(() => key.inputValue(), 'Not Assigned');
});
