import assert from 'node:assert/strict';
import { test } from 'node:test';
import { parseTimecodeToFrameNumber } from '../../app/morvane-core/control/timecode';
import { readLtc } from '../support/ltc';
import { makeMedia } from '../support/media';
import { startSoundDevice } from '../support/sound-device';
import { allGroup, selectCue, startWithShow, withoutStopQuestion } from '../support/steps';
import { soundServer } from '../support/systems';
import { until } from '../support/until';

const LOOPBACK = 'Tavolen Loopback';
const desk = { id: 'desk', send: true, outputId: LOOPBACK, outputName: LOOPBACK };
const projectSettings = { control: { midi: { profiles: [desk] } } };

const mtc = (name: string, fields = {}) => ({
  id: name,
  number: name,
  name,
  type: 'Timecode',
  timecodeSource: 'mtc',
  timecodeFrameRate: '25',
  timecodeMidiProfileId: 'desk',
  timecodeRangeFrom: '00:59:57:00',
  timecodeRangeTo: '02:00:00:00',
  ...fields,
});

test('MIDI time code ends with its cue, however soon that is stopped, and only one runs', async (t) => {
  const [app, page] = await startWithShow(
    { cues: [mtc('One'), ...allGroup('Both', [mtc('A'), mtc('B')])], projectSettings },
    { userData: withoutStopQuestion() },
  );
  t.after(app.close);
  await page.evaluate(async (id) => {
    const heard = { count: 0 };
    Object.assign(globalThis, { heard });
    PageBridge.onMidiMessage(() => {
      heard.count += 1;
    });
    await PageBridge.midiOpenInput(id);
  }, LOOPBACK);
  /** So many messages a second. */
  const heardIn = (ms: number) =>
    page.evaluate(async (ms) => {
      const { heard } = globalThis as unknown as { heard: { count: number } };
      const before = heard.count;
      const begun = performance.now();
      await new Promise((over) => setTimeout(over, ms));
      return (1000 * (heard.count - before)) / (performance.now() - begun);
    }, ms);

  const logged = (text: string) => page.locator('#drawer > *', { hasText: text });
  await selectCue(page, 'One');
  const countStarts = () => logged('Starting cue One').count();
  // A busy machine takes longer until some of them have started.
  for (let stop = 1; stop <= 12 || (await countStarts()) <= 5; stop += 1) {
    await page.keyboard.press('Space');
    await page.waitForTimeout(4 * stop);
    await page.keyboard.press('Escape');
    await until('the end', async () => (await logged('Stopped all cues').count()) >= stop);
    await selectCue(page, 'One');
  }
  assert.equal(await heardIn(300), 0);

  await selectCue(page, 'Both');
  await page.keyboard.press('Space');
  const cards = page.locator('.running-timecode-card');
  await cards.first().waitFor();
  await page.waitForTimeout(300);
  assert.equal(await cards.count(), 1);
  // A hundred quarter frames a second are one timecode.
  const heard = await heardIn(1000);
  assert.ok(heard > 50 && heard < 150, `${heard} messages in a second`);
});

test('the control timecode follows MIDI time code over a full hour, and a note there is still GO', async (t) => {
  const [app, page] = await startWithShow({
    cues: [mtc('Source'), { name: 'Hold', number: '2', type: 'Hold', duration: '10:00' }],
    projectSettings,
  });
  t.after(app.close);
  const times = await page.evaluateHandle(async (deviceId) => {
    const times: number[] = [];
    const { getTimecode } = Reflect.get(globalThis, 'MorvaneControlAuthority');
    setInterval(() => {
      const now = getTimecode();
      // Before the first MIDI time code it is the page's own time, from 0 on.
      if (now > 60 && now !== times.at(-1)) times.push(now);
    }, 1);
    await PageBridge.saveSettings({
      control: { timecode: { enabled: true, source: 'MTC' } },
      shortcuts: { midi: { go: { type: 'note', channel: 1, number: 60, deviceId } } },
    });
    return times;
  }, LOOPBACK);
  await selectCue(page, 'Source');
  await page.keyboard.press('Space');
  await until('the next hour', async () => ((await times.jsonValue()).at(-1) ?? 0) > 3602);
  await selectCue(page, 'Hold');
  await page.evaluate((id) => PageBridge.midiSendMessage(id, [0x90, 60, 100]), LOOPBACK);
  await page.getByText('Starting cue 2').waitFor({ state: 'attached' });

  const heard = await times.jsonValue();
  assert.ok(heard.length > 50, `${heard.length} times`);
  for (const [i, seconds] of heard.entries()) {
    const step = seconds - (heard[i - 1] ?? seconds);
    // A page that is busy hears several at once. A wrong one would be out by a second, and back again.
    assert.ok(step >= 0 && step < 2, `from ${heard[i - 1]} to ${seconds}`);
  }
});

test('LTC stays on its device, and follows pause and track', soundServer, async (t) => {
  const device = await startSoundDevice();
  t.after(device.end);
  device.addOutput('hall');
  const file = await makeMedia({ type: 'wav', seconds: 1, sound: ['steady'] });
  const routeToFirst = { mixerOutputRouting: [{ output: 1, leftSource: '1', rightSource: '0' }] };
  const rain = { type: 'Audio', file, durationSeconds: 1, ...routeToFirst };
  const ltc = { timecodeSource: 'ltc', timecodeMixerOutput: 2, timecodeRangeTo: '01:59:57:00' };
  const [app, page] = await startWithShow(
    {
      cues: [
        mtc('Ltc', ltc),
        { ...rain, name: 'Stage', number: '2' },
        { ...rain, name: 'Hall', number: '3', audioOutput: 'hall' },
      ],
    },
    { environment: device.environment },
  );
  t.after(app.close);
  const [stage, hall] = [await device.record('stage'), await device.record('hall')];
  /** The times since there were so many samples, or else of the last second. */
  const heard = (since = -96_000) =>
    readLtc(
      stage
        .samples()
        .slice(since)
        .filter((_, i) => i % 2 === 1),
    );
  const go = async (name: string) => {
    await selectCue(page, name);
    await page.keyboard.press('Space');
  };

  await go('Ltc');
  await until('the timecode', () => heard().length > 10);
  for (const name of ['Hall', 'Stage', 'Hall']) {
    await go(name);
    await page.waitForTimeout(1500);
  }
  const sounds = (samples: Float32Array) => samples.some((sample) => sample !== 0);
  assert.ok(!sounds(hall.samples()), 'The other device was heard.');
  const beside = stage.samples().filter((_, i) => i % 2 === 0);
  assert.ok(sounds(beside), 'The cue beside the timecode was not heard.');

  await page.keyboard.press('p');
  await until('the pause', () => heard().length === 0);
  const readout = page.locator('.running-timecode-readout');
  const paused = await readout.textContent();
  await page.waitForTimeout(500);
  assert.equal(await readout.textContent(), paused);
  const before = stage.samples().length;
  await page.keyboard.press('p');
  const resumed = await until('the timecode again', () => heard(before)[0]);
  const frameOf = (label: string | null) => parseTimecodeToFrameNumber(label, '25');
  assert.ok(frameOf(resumed) - frameOf(paused) < 25, `from ${paused} to ${resumed}`);

  const track = page.locator('.running-timecode-seek-track');
  const { width = 0 } = (await track.boundingBox()) ?? {};
  await track.click({ position: { x: width / 2, y: 3 } });
  await until('the middle', () => /^01:(29|30)/.test(heard().at(-1) ?? ''));
});
