import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { createHandClock } from '../../../../../test/support/clock';
import { Mixer } from '../mixer/mixer';
import type { Endpoint, Sink, SoundSource } from '../sinks/output-devices';
import { createOutput } from './output';
import { newStreamState, viewStreamState } from './stream-state';

const endpoint = (name: string): Endpoint => ({
  id: name,
  name,
  direction: 'output',
  isDefault: name === 'Stage',
  channels: 2,
});
const sink: Sink = { lead: 256, gaps: 0, start: async () => {}, stop() {}, close() {} };

/** Plays on the stage until that is unplugged. `open` opens devices from then on. */
async function unplugStage(t: TestContext, open: (name: string) => Promise<Sink>) {
  const clock = createHandClock();
  const told: string[] = [];
  const mixer = new Mixer();
  let stage: SoundSource | undefined;
  const output = createOutput({
    clock,
    devices: {
      endpoints: async () => [endpoint('Stage'), endpoint('Hall')],
      async open({ name }, source) {
        if (stage) return open(name);
        stage = source;
        return sink;
      },
    },
    mixer,
    state: viewStreamState(newStreamState()),
    lost: (error) => told.push(error),
    restored: () => told.push('restored'),
  });
  t.after(() =>
    Promise.all([output.order({ stream: 'close', atOnce: true }), clock.move(600_000)]),
  );
  await output.order({ stream: 'open', endpointId: '' });
  await output.order({ stream: 'start' });
  stage?.lost('Unplugged');
  return { clock, told, output, mixer, stage };
}

test('a device that is back but fails to start is started again', async (t) => {
  const starts = [async () => assert.fail('Loose plug'), async () => {}];
  const { clock, told } = await unplugStage(t, async () => ({
    ...sink,
    start: starts.shift() ?? assert.fail('It was started already.'),
  }));
  await clock.move(2000);
  assert.deepEqual(told, ['Unplugged', 'Loose plug', 'restored']);
});

test('a device that takes long to refuse holds up no other', async (t) => {
  const { clock, output } = await unplugStage(t, async (name) => {
    if (name === 'Hall') return sink;
    await new Promise<void>((resolve) => clock.after(1500, resolve));
    return assert.fail('It refuses.');
  });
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
  assert.equal(stage?.voices(), 1);
});

test('timecode that is stopped while its start waits for a device never sounds', async (t) => {
  const { clock, output, mixer } = await unplugStage(t, async () => {
    await new Promise<void>((resolve) => clock.after(1500, resolve));
    return sink;
  });
  await clock.move(500);
  const started = output.order({ stream: 'start-ltc', session: 1, settings: timecode });
  output.timecode({ ltc: 'stop', session: 1 });
  await clock.move(1500);
  await started;
  assert.equal(mixer.ltc.size, 0);
});
