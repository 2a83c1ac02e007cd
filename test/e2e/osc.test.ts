import assert from 'node:assert/strict';
import { execFileSync, spawn } from 'node:child_process';
import { test } from 'node:test';
import { captureSound } from '../support/capture';
import { makeMedia } from '../support/media';
import { freePorts, openOscPeer } from '../support/network';
import { startWithShow, withoutStopQuestion } from '../support/steps';
import { oscPrograms } from '../support/systems';
import { until } from '../support/until';

const hold = (number: string, fields = {}) => ({
  number,
  name: number,
  type: 'Hold',
  duration: '10:00',
  durationSeconds: 600,
  stopFadeEnabled: false,
  ...fields,
});

/** The profile of a show that hears and sends OSC on this machine alone. */
const projectSettings = (inputPort: number, outputPort: number) => ({
  network: {
    profiles: [{ id: 'net', localIp: '127.0.0.1', osc: { inputPort, send: true, outputPort } }],
  },
});
const withFeedback = { control: { osc: { enabled: true, receive: true, send: true } } };

test('other programs run cues by OSC, and hear each step', oscPrograms, async (t) => {
  const [input = 0, output = 0] = await freePorts(2);
  const dump = spawn('oscdump', ['-L', String(output)], { stdio: ['ignore', 'pipe', 'ignore'] });
  t.after(() => dump.kill());
  let heard = '';
  dump.stdout.on('data', (text) => {
    heard += text;
  });
  const cues = [
    hold('1'),
    hold('2'),
    { number: '3', type: 'OSC', oscProfileId: 'net', oscMessage: '/lights/é' },
  ];
  const [app, page] = await startWithShow({
    cues,
    projectSettings: projectSettings(input, output),
  });
  t.after(app.close);
  await page.evaluate((settings) => PageBridge.saveSettings(settings), withFeedback);

  const expected: string[] = [];
  const steps: [command: string, ...told: string[]][] = [
    ['go_cue/2', 'cue/2/started'],
    ['pause_cue/2', 'cue/2/paused'],
    ['resume_cue/2', 'cue/2/resumed'],
    ['stop_cue/2', 'cue/2/stopped'],
    ['go_cue/3', 'cue/3/started', '/lights/é', 'cue/3/completed', 'cue/3/stopped'],
  ];
  for (const [command, ...told] of steps) {
    execFileSync('oscsend', ['127.0.0.1', String(input), `/tavolen/${command}`]);
    expected.push(
      ...told.flatMap((what) =>
        what.startsWith('/') ? [what] : [`/tavolen/${what}`, `/morvane/${what}`],
      ),
    );
    const messages = () => heard.split('\n').flatMap((line) => /(\/\S+)/.exec(line)?.[1] ?? []);
    await until(`the answer to ${command}`, () => messages().length >= expected.length);
    assert.deepEqual(messages(), expected);
  }
});

test('a desk stops all and starts a cue in one moment: that is heard beside the fades, and stays', async (t) => {
  const capture = captureSound(2);
  const [input = 0] = await freePorts(1);
  const desk = await openOscPeer();
  t.after(desk.end);
  const file = await makeMedia({ type: 'wav', seconds: 60, sound: ['steady'] });
  const bell = (number: string, output: number) => ({
    ...hold(number, { stopFadeEnabled: true, stopFadeTime: '0.5' }),
    type: 'Audio',
    file,
    ...capture.routeTo(output),
  });
  const [app, page] = await startWithShow(
    { cues: [bell('1', 1), bell('5', 2)], projectSettings: projectSettings(input, desk.port) },
    { args: capture.args, userData: withoutStopQuestion() },
  );
  t.after(app.close);
  const stops = page.locator('#drawer > *', { hasText: 'Stopped all cues' });
  for (const round of [1, 2, 3]) {
    desk.send(input, '/tavolen/go_cue/1');
    await until('the first cue', () => capture.lastOn(1) !== 0);
    // Behind another message, the page gets both at once.
    for (const address of ['/desk/busy', '/tavolen/stopall', '/tavolen/go_cue/5']) {
      desk.send(input, address);
    }
    await until('the end of the stop', async () => (await stops.count()) === round);
    await until('the other cue alone', () => capture.lastOn(1) === 0 && capture.lastOn(2) !== 0);
    assert.equal(await page.locator('.running-cue-card').count(), 1);
  }
});

test('a device that returns whatever it hears gets no endless answer', async (t) => {
  const [input = 0] = await freePorts(1);
  const device = await openOscPeer({ returnTo: input });
  t.after(device.end);
  const [app, page] = await startWithShow({
    cues: [hold('1', { duration: '00:01', durationSeconds: 1 })],
    projectSettings: projectSettings(input, device.port),
  });
  t.after(app.close);
  await page.evaluate((settings) => PageBridge.saveSettings(settings), withFeedback);
  device.send(input, '/tavolen/jump');
  device.send(input, '/tavolen/go');
  await until('the end of the cue', () => device.heard.includes('/morvane/cue/1/stopped'));
  // Each answer to an answer would take a few milliseconds.
  await page.waitForTimeout(500);
  const both = (what: string) => [`/tavolen/${what}`, `/morvane/${what}`];
  assert.deepEqual(device.heard, [
    ...both('error/invalid_command/jump'),
    ...both('cue/1/started'),
    ...both('cue/1/completed'),
    ...both('cue/1/stopped'),
  ]);
});

test('each of many GOs starts its cue once, among others and while settings are saved', async (t) => {
  const [input = 0] = await freePorts(1);
  const device = await openOscPeer();
  t.after(device.end);
  const count = 100;
  const cues = Array.from({ length: count }, (_, i) =>
    hold(String(i), { startRules: { oscTriggerEnabled: true, oscAddress: `/go/${i}` } }),
  );
  const [app, page] = await startWithShow({
    cues,
    projectSettings: projectSettings(input, device.port),
  });
  t.after(app.close);
  const settings = page.evaluate(async () => {
    for (let i = 0; i < 5; i += 1) {
      await PageBridge.getRuntimeSettings();
      await PageBridge.saveSettings({ recovery: { intervalMinutes: 5 + (i % 2) } });
    }
  });
  for (let sent = 0; sent < count; sent += 1) {
    for (let other = 0; other < 5; other += 1) device.send(input, `/other/${other}`);
    device.send(input, `/go/${sent}`);
    if (sent % 5 === 0) await page.waitForTimeout(10);
  }
  await settings;
  const started = () =>
    page.evaluate(() =>
      [...document.querySelectorAll('#drawer > *')].flatMap(
        ({ textContent }) => textContent?.match(/Starting cue (\d+)/)?.[1] ?? [],
      ),
    );
  const running = page.locator('.running-cue-card');
  await until('all cues', async () => (await running.count()) >= count);
  const numbers = await started();
  assert.equal(new Set(numbers).size, numbers.length);
});
