import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AsioDriverRequest, AsioStream } from '../../bridge/requests/asio';
import type { AnyAsioModule } from './asio-call';
import { AsioDeviceManager } from './asio-device-manager';

const managerOver = (module: Partial<AnyAsioModule>) =>
  new AsioDeviceManager({ module, from: 'here', error: null }, () => null);

test('outputs are offered in pairs', () => {
  const asio = managerOver({});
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
    const expected = pairs.length > 0 ? [0, 2] : [-1, 0];
    assert.deepEqual([leftOutputIndex, rightOutputNumber], expected);
  }
});

test('a stream is kept for the driver that it runs on, unless a fresh one is asked for', () => {
  const cases: [request: AsioDriverRequest, opened: boolean][] = [
    [{}, false],
    [{ asioDriverName: ' Desk ' }, false],
    [{ name: 'Other' }, true],
    [{ name: 'Desk', forceFreshOpen: true }, true],
  ];
  for (const [request, opened] of cases) {
    const started: AsioDriverRequest[] = [];
    const asio = managerOver({
      getAsioStatus: () => ({
        status: 'ok',
        streamStarted: true,
        buffersCreated: true,
        driverName: 'Desk',
      }),
      startAsioSilentStream(driver) {
        started.push(driver);
        return { ok: true, status: '' };
      },
    });
    const { ok } = asio.stream.startPersistentCallbackSkeleton(request);
    assert.deepEqual([ok, started.length > 0], [true, opened], JSON.stringify(request));
  }
});

test('a trial run passes when the driver starts, plays and stops', () => {
  let running = false;
  const module: Partial<AnyAsioModule> = {
    getAsioStatus: () => ({ status: '', streamStarted: running, buffersCreated: running }),
    startAsioSilentStream(): AsioStream {
      running = true;
      const outputs = { outputCount: 2, bufferSize: 256 };
      return { ok: true, status: '', playbackStarted: true, callbackActive: true, ...outputs };
    },
    stopAsioStream() {
      running = false;
      return { ok: true, status: '' };
    },
  };
  const { proofs } = managerOver(module);
  for (const proof of [
    proofs.validateSilentStream({}),
    proofs.validatePersistentCallbackSkeleton({}),
    proofs.validateAudibleTestToneFeed({}),
  ]) {
    assert.match(proof.status, /_validation_pass$/);
  }
  const stuck = managerOver({ ...module, stopAsioStream: undefined }).proofs;
  assert.equal(stuck.validateSilentStream({}).status, 'asio_silent_stream_validation_incomplete');
});

test('every voice operation tells when it failed', () => {
  const modules: [module: Partial<AnyAsioModule>, status: RegExp][] = [
    [{}, /_unavailable$/],
    [
      new Proxy({}, { get: () => () => assert.fail('The driver has gone.') }),
      /_exception$|_failed$/,
    ],
  ];
  for (const [module, status] of modules) {
    for (const [name, operation] of Object.entries(managerOver(module).voices)) {
      const reply = operation();
      assert.equal(reply.ok, false, name);
      assert.ok(reply.lastError, name);
      assert.match(reply.status, status, name);
    }
  }
});
