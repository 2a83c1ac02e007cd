import assert from 'node:assert/strict';
import { test } from 'node:test';
import { wasapiRequests } from '../../bridge/requests/wasapi';
import type { LoadedModule } from '../load-module';
import { EXPECTED_NATIVE_PHASE, EXPECTED_NATIVE_SIGNATURE } from './native/modules/build-info';
import type { WasapiModule } from './native/modules/wasapi-module';
import { WasapiDeviceManager } from './wasapi-device-manager';

type Name = keyof typeof wasapiRequests;
const names = Object.keys(wasapiRequests) as Name[];
const expected = { phase: EXPECTED_NATIVE_PHASE, signature: EXPECTED_NATIVE_SIGNATURE };

/** The stream and voices over a module that notes its calls. */
function playbackOver(changes: Partial<WasapiModule> = {}) {
  const calls: [name: string, ...args: unknown[]][] = [];
  const operations = names.map((name) => [
    name,
    (...args: unknown[]) => {
      calls.push([name, ...args]);
      return { ok: true, status: 'ok' };
    },
  ]);
  const module: Partial<WasapiModule> = {
    ...Object.fromEntries(operations),
    nativePlaybackStatus: () => ({ ok: true, status: 'ok' }),
    getNativeBuildInfo: () => expected,
    ...changes,
  };
  const held = { pcm: Float32Array.of(1, 2, 3, 4, 5, 6), channels: 2 };
  const leasedPcm = (lease: unknown) => (lease === 'mine' ? held : null);
  const loaded: LoadedModule<WasapiModule> = { module, from: 'here', error: null };
  return { calls, ...new WasapiDeviceManager(loaded, leasedPcm) };
}

test('the module gets what pages send as values that it can take', () => {
  const pcm = new Float32Array(4);
  const most = 10 ** (10 / 20);
  const row = (...gains: number[]) => Float32Array.from(gains);
  const cases: [name: Name, sent: unknown[], taken: unknown[]][] = [
    ['nativePlaybackOpen', [], ['']],
    ['nativePlaybackLoadPcmTestBuffer', [pcm, 48000, 2, 2], [pcm, 48000, 2, 2, 0, 0]],
    [
      'nativePlaybackLoadStartupPcmBuffer',
      [pcm, 48000, 2, 2],
      [pcm, 48000, 2, 2, 1, 0, false, undefined],
    ],
    [
      'nativePlaybackLoadStartupPcmBuffer',
      [{ leaseHandle: 'mine', first: 1 }, 48000, 2, 2, 0, 7, true, 96_000],
      [row(3, 4, 5, 6), 48000, 2, 2, 0, 7, true, 96_000],
    ],
    [
      'nativePlaybackAppendPcmBuffer',
      [pcm, 48000, 2, 0],
      [pcm, 48000, 2, 0, 1, true, 0, undefined],
    ],
    ['nativePlaybackReleaseVoiceGroup', [[3, 0, -2, 'x', 5]], [[3, 5]]],
    ['nativePlaybackSetVoiceGain', [1, 5], [1, most]],
    ['nativePlaybackSetVoiceStereoGain', [1, -1, Number.NaN], [1, 0, 1]],
    [
      'nativePlaybackSetVoiceOutputMatrix',
      [1, Array(70).fill(0.5), ['x', 5]],
      [1, row(...Array(64).fill(0.5)), row(0, most), 20],
    ],
    ['nativePlaybackSetVoiceOutputMatrix', [1, 'x', {}, 5], [1, row(), row(), 5]],
  ];
  for (const [name, sent, taken] of cases) {
    const { playback, calls } = playbackOver();
    playback[name](...sent);
    assert.deepEqual(calls, [[name, ...taken]], name);
  }
});

test('every failure can be told from success', () => {
  const broken = names.map((name) => [
    name,
    () => {
      throw new Error('The device has gone.');
    },
  ]);
  const modules: [what: string, status: RegExp, changes: Partial<WasapiModule>][] = [
    ['throws', /error|exception/, Object.fromEntries(broken)],
    [
      'is of another build',
      /native_binary_outdated/,
      { getNativeBuildInfo: () => ({ ...expected, phase: '' }) },
    ],
    ['lacks seeking', /native_binary_outdated/, { nativePlaybackSeekVoice: undefined }],
  ];
  for (const [what, status, changes] of modules) {
    const { playback } = playbackOver(changes);
    for (const name of names) {
      const reply = playback[name]();
      assert.equal(reply.ok, false, `${name}, when the module ${what}`);
      assert.ok(reply.lastError, name);
      assert.match(reply.status ?? '', status, name);
    }
  }
  const { playback } = playbackOver();
  const reply = playback.nativePlaybackAppendPcmBuffer({ leaseHandle: 'gone', first: 0 });
  assert.equal(reply.lastError, 'This prepared sound is no longer held.');
});

test('a module without an output matrix still sets the right level', () => {
  const stereo = playbackOver({ nativePlaybackSetVoiceOutputMatrix: undefined });
  stereo.playback.nativePlaybackSetVoiceOutputMatrix(1, [0.5], [0.75, 0]);
  assert.deepEqual(stereo.calls, [['nativePlaybackSetVoiceStereoGain', 1, 0.5, 0.75]]);

  const single = playbackOver({
    nativePlaybackSetVoiceOutputMatrix: undefined,
    nativePlaybackSetVoiceStereoGain: undefined,
  });
  single.playback.nativePlaybackSetVoiceOutputMatrix(1, [0.5], [0.75, 0]);
  assert.deepEqual(single.calls, [['nativePlaybackSetVoiceGain', 1, 0.75]]);
});
