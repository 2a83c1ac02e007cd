import assert from 'node:assert/strict';
import test from 'node:test';
import type { Page } from 'playwright-core';
import { formatTimecodeFrameNumber } from '../../app/morvane-core/control/timecode';
import { startTavolen } from '../support/app';
import { newProject } from '../support/steps';
import { until } from '../support/until';

const LOOPBACK = 'Tavolen Loopback';

test('MIDI goes out, comes in at the pages that listen, and ends with its page', async (t) => {
  const app = await startTavolen();
  t.after(app.close);
  const workspace = await newProject(app);
  await workspace.evaluate(() => PageBridge.openSettings());
  const settings = await app.page('settings');
  const heardHere = await listen(workspace);
  const heardThere = await listen(settings);

  const sent = await workspace.evaluate(async (id) => {
    await PageBridge.midiOpenInput(id);
    await PageBridge.midiCloseInput(id);
    const messages = [
      [0x90, 60, 100],
      [0xc0, 5],
      [0x90, 60],
      [60, 100],
      [0xc0, 5, 0],
      [0x90, 200, 1],
    ];
    const replies = messages.map((message) => PageBridge.midiSendMessage(id, message));
    return (await Promise.all(replies)).map(({ ok }) => ok);
  }, LOOPBACK);
  assert.deepEqual(sent, [true, true, false, false, false, false]);
  const expected = [
    [0x90, 60, 100],
    [0xc0, 5, 0],
  ];
  await until('the messages', async () => (await heardThere()).length === 2);
  assert.deepEqual(await heardHere(), expected);
  assert.deepEqual(await heardThere(), expected);

  const refused = await workspace.evaluate(async () => [
    await PageBridge.midiOpenInput('Gone'),
    await PageBridge.midiSendMessage('Gone', [0x90, 60, 100]),
    await PageBridge.midiStartMtcOutput({ sessionId: 7, deviceId: 'Gone' }),
  ]);
  assert.deepEqual(refused, [
    { ok: false, error: 'Native MIDI input is unavailable.' },
    { ok: false, error: 'The MIDI output "Gone" is not connected.' },
    { ok: false, error: 'The MIDI output "Gone" is not connected.' },
  ]);

  // Over the minute at which drop frame leaves out two labels.
  const states = await workspace.evaluate(async (deviceId) => {
    const rate = { actualFps: 30000 / 1001, nominalFps: 30, mtcRateCode: 2, dropFrame: true };
    const started = await PageBridge.midiStartMtcOutput({
      ...rate,
      sessionId: 1,
      deviceId,
      startFrame: 1780,
    });
    await new Promise((go) => setTimeout(go, 500));
    const paused = await PageBridge.midiPauseMtcOutput(1);
    await new Promise((go) => setTimeout(go, 200));
    const still = await PageBridge.midiGetMtcOutputState(1);
    await PageBridge.midiResumeMtcOutput(1);
    await new Promise((go) => setTimeout(go, 1000));
    return { started, paused, still, sought: await PageBridge.midiSeekMtcOutput(1, 107_892) };
  }, LOOPBACK);
  assert.deepEqual(states.started, { ok: true, currentFrame: 1780, paused: false });
  assert.deepEqual(states.still, states.paused);
  assert.deepEqual(states.sought, { ok: true, currentFrame: 107_892, paused: false });
  const isAfterSeek = (time: string) => time.startsWith('01:');
  await until('the time after the seek', async () => timesOf(await heardThere()).some(isAfterSeek));

  const times = timesOf(await heardThere());
  const jump = times.findIndex(isAfterSeek);
  const label = (frame: number) => formatTimecodeFrameNumber(frame, '29.97df');
  assert.ok(jump > 15, `${jump} times were heard before the seek`);
  assert.deepEqual(
    times.slice(0, jump),
    Array.from({ length: jump }, (_, i) => label(1780 + 2 * i)),
  );
  assert.equal(times[jump], '01:00:00:00');

  const browser = await workspace.context().newCDPSession(workspace);
  browser.send('Page.crash').catch(() => {});
  await until('the end of the time code', async () => {
    const { ok } = await settings.evaluate(() => PageBridge.midiGetMtcOutputState(1));
    return !ok;
  });
});

/** The messages that the page has heard of the loopback port, as they are now. */
async function listen(page: Page): Promise<() => Promise<number[][]>> {
  const heard = await page.evaluateHandle(async (id) => {
    const messages: number[][] = [];
    PageBridge.onMidiMessage(({ data }) => messages.push(data));
    await PageBridge.midiOpenInput(id);
    return messages;
  }, LOOPBACK);
  return () => heard.jsonValue();
}

/** Reads quarter frames as a receiver does: eight of them in their order are one time. */
function timesOf(messages: number[][]): string[] {
  const times: string[] = [];
  let digits: number[] = [];
  for (const [status, data = 0] of messages) {
    if (status !== 0xf1) continue;
    if (data >> 4 !== digits.length) digits = [];
    if (data >> 4 === digits.length) digits.push(data & 15);
    if (digits.length < 8) continue;
    const [f = 0, ff = 0, s = 0, ss = 0, m = 0, mm = 0, h = 0, hh = 0] = digits;
    const fields = [h + 16 * (hh & 1), m + 16 * mm, s + 16 * ss, f + 16 * ff];
    times.push(fields.map((field) => String(field).padStart(2, '0')).join(':'));
    digits = [];
  }
  return times;
}
