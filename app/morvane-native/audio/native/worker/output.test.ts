/*
 * Drives the output with a real mixer, fake devices and a clock that moves by hand, to check what
 * happens when devices vanish, refuse, stall or follow one another. The fakes hand their
 * `SoundSource` to the test, which then plays the hardware's part: it calls `render` to ask for
 * sound and `lost` to unplug. Orders and the looks after the device share one queue, so a test
 * that expects a look or a slow opening has to move the clock before it checks the result.
 */
import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { createHandClock } from '../../../../../test/support/clock';
import { Mixer } from '../mixer/mixer';
import { inReport, REPORT_LENGTH } from '../mixer/voice-report';
import type { Endpoint, Sink, SoundSource } from '../sinks/output-devices';
import { createOutput, type Output } from './output';
import { newStreamState, viewStreamState } from './stream-state';

const endpoint = (name: string): Endpoint => ({
  id: name,
  name,
  direction: 'output',
  isDefault: name === 'Stage',
  channels: 2,
});
/**
 * Devices are told apart by the identity of their sink, so two fakes that are in use at once each
 * need a copy, as the spread in the handover test makes.
 */
const sink: Sink = { lead: 256, gaps: 0, start: async () => {}, stop() {}, close() {} };

function playVoice(output: Output, mixer: Mixer): Float64Array {
  const report = new Float64Array(REPORT_LENGTH);
  // Samples of a constant 1 make a rendered sample show the gain of a fade directly.
  const pcm = { samples: new Float32Array(480_000).fill(1), channels: 1 };
  output.change(() => {
    mixer.load('a', { pcm, from: 0, last: true, gain: 1, armed: false, report });
    mixer.setLevels('a', [1], [], 0);
  });
  return report;
}

/** Plays on the stage until that is unplugged. `open` opens devices from then on. */
async function unplugStage(
  t: TestContext,
  open: (name: string, source: SoundSource) => Promise<Sink>,
) {
  const clock = createHandClock();
  const told: string[] = [];
  const mixer = new Mixer();
  let stage: SoundSource | undefined;
  const output = createOutput({
    clock,
    devices: {
      endpoints: async () => [endpoint('Stage'), endpoint('Hall')],
      async open({ name }, source) {
        // The first opening is the stage itself. Later ones, also those that try the stage again,
        // go to the test's own `open`.
        if (stage) return open(name, source);
        stage = source;
        return sink;
      },
    },
    mixer,
    state: viewStreamState(newStreamState()),
    lost: (error) => told.push(error),
    restored: () => told.push('restored'),
  });
  // The order to close may wait in the queue behind an opening that itself waits for the clock, so
  // the clock moves while the order is pending.
  t.after(() =>
    Promise.all([output.order({ stream: 'close', atOnce: true }), clock.move(600_000)]),
  );
  await output.order({ stream: 'open', endpointId: '' });
  await output.order({ stream: 'start' });
  stage?.lost('Unplugged');
  return { clock, told, output, mixer, stage };
}

test('a device is back once it plays, and not while it refuses or stands still', async (t) => {
  let play = () => {};
  // The first try refuses to start. The second starts and asks for 4800 frames once, which is too
  // little to prove that it plays.
  const starts = [async () => assert.fail('Loose plug'), async () => play()];
  const { clock, told } = await unplugStage(t, async (_name, source) => {
    play = () => source.render(new Float32Array(2 * 4800), 2);
    return { ...sink, start: starts.shift() ?? assert.fail('It was started already.') };
  });
  await clock.move(60_000);
  assert.deepEqual(told, ['Unplugged']);
  for (let i = 0; i < 3; i += 1) play();
  await clock.move(1000);
  assert.deepEqual(told, ['Unplugged', 'restored']);
});

test('what stands in for a lost device takes no more sound once the device is back', async (t) => {
  let hall: SoundSource | undefined;
  const { clock, output, mixer } = await unplugStage(t, async (_name, source) => {
    hall = source;
    return sink;
  });
  const report = playVoice(output, mixer);
  await output.order({ stream: 'open', endpointId: 'Hall' });
  const left = report[inReport.frame] ?? 0;
  await clock.move(500);
  hall?.render(new Float32Array(2 * 4800), 2);
  assert.equal(report[inReport.frame], left + 4800);
});

test('what plays while the sound server starts is heard once that has a device', async (t) => {
  const clock = createHandClock();
  const mixer = new Mixer();
  const sources = new Map<string, SoundSource>();
  let there = ['Browser'];
  const output = createOutput({
    clock,
    devices: {
      endpoints: async () => there.map(endpoint),
      async open({ name }, source) {
        sources.set(name, source);
        return sink;
      },
    },
    mixer,
    state: viewStreamState(newStreamState()),
    lost() {},
    restored() {},
  });
  t.after(() => output.order({ stream: 'close', atOnce: true }));
  await output.order({ stream: 'open', endpointId: '' });
  await output.order({ stream: 'start' });
  playVoice(output, mixer);
  sources.get('Browser')?.render(new Float32Array(2 * 480), 2);
  there = [];
  output.moveOn();
  sources.get('Browser')?.lost('It was closed.');
  await clock.move(1000);
  there = ['Stage'];
  await clock.move(1000);
  sources.get('Stage')?.render(new Float32Array(2 * 48_000), 2);
  // Passing the trial only queues the takeover, so the queue has to run before the check.
  await clock.move(0);
  assert.deepEqual([output.endpoint()?.name, output.unheard()], ['Stage', null]);
});

test('a device that has gone is awaited again when the stream had it before', async (t) => {
  const output = createOutput({
    clock: createHandClock(),
    devices: { endpoints: async () => [endpoint('Stage')], open: async () => sink },
    mixer: new Mixer(),
    state: viewStreamState(newStreamState()),
    lost() {},
    restored() {},
  });
  t.after(() => output.order({ stream: 'close', atOnce: true }));
  await output.order({ stream: 'open', endpointId: 'Stage' });
  const order = { stream: 'open', endpointId: 'Hall' } as const;
  await assert.rejects(output.order(order), /not connected/);
  await output.order({ ...order, before: endpoint('Hall') });
  assert.deepEqual(
    [output.endpoint()?.name, output.unheard()],
    ['Hall', 'Hall is no longer connected.'],
  );
});

test('a device that takes long to refuse holds up no other', async (t) => {
  const { clock, output } = await unplugStage(t, async (name) => {
    if (name === 'Hall') return sink;
    await new Promise<void>((resolve) => clock.after(1500, resolve));
    return assert.fail('It refuses.');
  });
  // The next look is timed from the end of the last one, so refusals don't pile up in the queue.
  // The order for Hall waits for one try of 1500 ms at most.
  await clock.move(60_000);
  const opened = output.order({ stream: 'open', endpointId: 'Hall' });
  await clock.move(1500);
  assert.equal(output.endpoint()?.name, 'Hall');
  await opened;
});

const rate = { actualFps: 25, nominalFps: 25, dropFrame: false };
const timecode = { ...rate, output: 0, amplitude: 1, startFrame: 0, report: new Float64Array(2) };

test('a device that plays timecode alone is not silent', async (t) => {
  const { output, stage } = await unplugStage(t, async () => sink);
  assert.equal(stage?.voices(), 0);
  await output.order({ stream: 'start-ltc', session: 1, settings: timecode });
  // No voice is loaded: the count is 0 sounding voices plus 1 timecode session.
  assert.equal(stage?.voices(), 1);
});

test('timecode that is stopped while its start waits for a device never sounds', async (t) => {
  const { clock, output, mixer } = await unplugStage(t, async () => {
    await new Promise<void>((resolve) => clock.after(1500, resolve));
    return sink;
  });
  // The look at 500 ms begins an opening that holds the queue for 1500 ms, so both the start and
  // the stop wait behind it. Were the stop carried out at once, it would find no session to
  // remove, and the timecode would start afterwards.
  await clock.move(500);
  const started = output.order({ stream: 'start-ltc', session: 1, settings: timecode });
  output.timecode({ ltc: 'stop', session: 1 });
  await clock.move(1500);
  await started;
  assert.equal(mixer.state.ltc.size, 0);
});

test('a voice goes on where it was heard when another device follows, and fades out on the first', async (t) => {
  const clock = createHandClock();
  const mixer = new Mixer();
  const closed: string[] = [];
  /** What waits in each device. */
  const waiting = new Map<string, number[]>();
  const fills = new Map<string, () => void>();
  const output = createOutput({
    clock,
    devices: {
      endpoints: async () => ['Stage', 'Hall'].map((name) => ({ ...endpoint(name), channels: 1 })),
      async open({ name }, source) {
        const samples: number[] = [];
        waiting.set(name, samples);
        fills.set(name, () => {
          while (samples.length < 1000) {
            const next = new Float32Array(100);
            source.render(next, 1);
            samples.push(...next);
          }
        });
        return {
          ...sink,
          replaceable: {
            // A getter, because the amount that waits changes with each fill and each replacement.
            get frames() {
              return samples.length;
            },
            look() {},
            replace: (frames) => void samples.splice(-frames),
          },
          close: () => void closed.push(name),
        };
      },
    },
    mixer,
    state: viewStreamState(newStreamState()),
    lost: (error) => assert.fail(error),
    restored() {},
  });
  t.after(() =>
    Promise.all([output.order({ stream: 'close', atOnce: true }), clock.move(600_000)]),
  );
  await output.order({ stream: 'open', endpointId: 'Stage' });
  await output.order({ stream: 'start' });
  const report = playVoice(output, mixer);
  fills.get('Stage')?.();
  // The stage has now played 400 of its 1000 frames. The other 600 can still be replaced, so the
  // voice goes back to frame 400 and continues in Hall from there.
  waiting.get('Stage')?.splice(0, 400);
  await output.order({ stream: 'open', endpointId: 'Hall' });
  assert.equal(report[inReport.frame], 400);
  for (const fill of fills.values()) fill();
  const [onStage = [], inHall = []] = waiting.values();
  // The fade takes 240 frames: half the gain is left at 120, and silence follows from 240 on. Hall
  // fades in over the same length.
  assert.deepEqual([onStage[0], onStage[120], onStage[240], onStage[999]], [1, 0.5, 0, 0]);
  assert.deepEqual([inHall[0], inHall[240]], [0, 1]);
  assert.deepEqual(closed, []);
  // The stage is closed once its 1000 ms of lingering are over, while Hall stays open.
  await clock.move(1000);
  assert.deepEqual(closed, ['Stage']);
});
