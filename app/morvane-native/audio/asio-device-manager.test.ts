/*
 * Runs the manager on a real stream whose mixer is replaced by a fake, so that driver lookup, the
 * reuse of a running stream and the trial runs are tested together. The fake answers each question
 * at once and notes the endpoint ids it is asked to open, which the reuse test compares with the
 * devices it expects. Stream and notes carry over from one start to the next, so each case of that
 * test builds a manager of its own.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AsioDriverRequest } from '../../bridge/requests/asio';
import { AsioDeviceManager } from './asio-device-manager';
import type { AudioEngine } from './native/engine/audio-engine';
import { createStream } from './native/engine/stream';
import { streamStatus } from './native/engine/stream-status';
import type { Endpoint } from './native/sinks/output-devices';

const endpoint = (name: string, isDefault = false): Endpoint => ({
  ...{ id: `id of ${name}`, name, isDefault, channels: 2 },
  direction: 'output',
});
const [desk, hall] = [endpoint('Desk'), endpoint('Hall', true)];

/** Drivers on a mixer that notes which endpoints it opens. */
function createManager() {
  const opened: string[] = [];
  // Hall is what replies name until an open question asks for another endpoint.
  let open = hall;
  const stream = createStream({
    ask(question) {
      if (question.stream === 'open') {
        opened.push(question.endpointId);
        open = question.endpointId === desk.id ? desk : hall;
      }
      return { ok: true, endpoint: open, unheard: null };
    },
    send() {},
  });
  // Holds just what the manager, its stream control and its proofs use here.
  const engine: Partial<AudioEngine> = {
    stream,
    endpoints: () => [desk, hall],
    // Without meters, the two block counts in the status are 0.
    meters: () => null,
    status: () => streamStatus(stream.view, null),
    closeStream: () => stream.close(),
  };
  return { asio: new AsioDeviceManager(engine as AudioEngine), opened };
}

test('outputs are offered in pairs', () => {
  const { asio } = createManager();
  const cases: [outputCount: number, pairs: string[], status: string][] = [
    [0, [], 'asio_output_path_unverified'],
    [1, [], 'asio_output_path_mono_or_partial'],
    [3, ['1-2'], 'asio_output_path_ready'],
    [6, ['1-2', '3-4', '5-6'], 'asio_output_path_ready'],
  ];
  for (const [outputCount, pairs, status] of cases) {
    const foundation = asio.getOutputFoundation({ asioProbe: { outputCount } });
    const { outputPairs, leftOutputIndex, rightOutputNumber } = foundation.stereoOutputMap;
    assert.deepEqual([outputPairs.map(({ label }) => label), foundation.status], [pairs, status]);
    // The index counts from 0 and the number from 1, so the pair 1-2 has left index 0 and right
    // number 2.
    const expected = pairs.length > 0 ? [0, 2] : [-1, 0];
    assert.deepEqual([leftOutputIndex, rightOutputNumber], expected);
  }
});

test('a stream is kept for the driver that it runs on, unless a fresh one is asked for', () => {
  const cases: [request: AsioDriverRequest, opened: Endpoint[]][] = [
    [{}, []],
    [{ asioDriverName: ' Desk ' }, []],
    [{ name: 'Hall' }, [hall]],
    [{ name: 'Desk', forceFreshOpen: true }, [desk]],
  ];
  for (const [request, expected] of cases) {
    const { asio, opened } = createManager();
    asio.stream.startActualCuePlayback({ name: 'Desk' });
    const { ok, driverName } = asio.stream.startPersistentCallbackSkeleton(request);
    const ids = expected.map(({ id }) => id);
    // The first entry comes from the cue start on Desk, so it is left out.
    assert.deepEqual([ok, opened.slice(1)], [true, ids], JSON.stringify(request));
    assert.equal(driverName, (expected[0] ?? desk).name);
  }
});

test('a trial run passes when the driver starts, plays and stops', () => {
  const { asio } = createManager();
  for (const prove of Object.values(asio.proofs)) {
    assert.match(prove({ name: 'Desk' }).status, /_validation_pass$/);
    // No endpoint is called Gone, so the start is refused without throwing, and the run goes on to
    // its end.
    assert.match(prove({ name: 'Gone' }).status, /_validation_incomplete$/);
    assert.equal(asio.getStatus().started, false);
  }
});
