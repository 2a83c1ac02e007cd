import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { PageLoad } from '../../bridge/operations';
import type { Handle } from '../../bridge/requests/media';
import type { AudioEngine } from '../../morvane-native/audio';
import { createPlaybackRequests } from './playback-requests';

const page: PageLoad = { id: 1, kind: 'workspace' };
const other: PageLoad = { id: 2, kind: 'workspace' };
const pcm = Float32Array.of(1, 2, 3, 4);

/** The requests over a mixer that notes what it is asked for. */
function createRequests() {
  const calls: unknown[][] = [];
  const note =
    (name: string) =>
    (...args: unknown[]) => {
      calls.push([name, ...args]);
      return null;
    };
  const names = ['load', 'append', 'start', 'pause', 'setLevels', 'remove', 'removeAll'];
  const engine = {
    voices: Object.fromEntries(names.map((name) => [name, note(name)])),
    stream: { open: note('open') },
    closeStream: note('close'),
    status: () => ({ ok: true, status: 'stream_open' }),
  } as unknown as AudioEngine;
  const held = { pcm: Float32Array.of(1, 2, 3, 4, 5, 6), channels: 2 };
  const requests = createPlaybackRequests(engine, (lease) => (lease === mine ? held : null));
  return { calls, ...requests };
}
const mine = 'mine' as unknown as Handle;

test('the mixer gets what pages send as values that it can take', () => {
  const most = 10 ** (10 / 20);
  const { calls, handlers } = createRequests();
  const samples = (...values: number[]) => ({ samples: Float32Array.from(values), channels: 2 });
  const leased = { leaseHandle: mine, first: 1 };
  const rows = [Array(64).fill(0.5), ['x', 5] as unknown as number[]] as const;

  handlers.nativePlaybackLoadStartupPcmBuffer(page, leased, 48_000, 2, 9, 0, 7, true, 96, false);
  handlers.nativePlaybackAppendPcmBuffer(page, pcm, 48_000, 2, 1, 1, true, '7', undefined);
  handlers.nativePlaybackSetVoiceGain(page, 7, 5);
  handlers.nativePlaybackSetVoiceOutputMatrix(page, 7, ...rows, 5);
  assert.deepEqual(calls, [
    ['load', '7', samples(3, 4, 5, 6), { gain: 0, armed: true, from: 96, last: false }],
    ['append', '7', samples(1, 2), { from: undefined, last: true }],
    ['setLevels', '7', [most], [0, most], 20],
    ['setLevels', '7', rows[0], [0, most], 5],
  ]);
});

test('sound that cannot be played is refused with the reason', () => {
  const { handlers, calls } = createRequests();
  const gone = { leaseHandle: 'gone' as unknown as Handle, first: 0 };
  const cases: [reason: RegExp, sound: Parameters<typeof load>][] = [
    [/no longer held/, [gone]],
    [/32-bit float/, [[1, 2] as unknown as Float32Array]],
    [/44100 Hz/, [pcm, 44_100]],
    [/3 channels/, [pcm, 48_000, 3]],
  ];
  const load = (sent: Float32Array | typeof gone, rate = 48_000, channels = 2) =>
    handlers.nativePlaybackLoadStartupPcmBuffer(
      page,
      ...([sent, rate, channels, 1, 1, 7, true, 0, true] as const),
    );
  for (const [reason, sound] of cases) assert.match(load(...sound).lastError ?? '', reason);
  assert.deepEqual(calls, []);
});

test('what a page plays ends with it, and the stream with the last one that plays', () => {
  const { handlers, calls, pageGone } = createRequests();
  const load = (from: PageLoad, id: number) =>
    handlers.nativePlaybackLoadPcmTestBuffer(from, pcm, 48_000, 2, 2, 1, id);
  handlers.nativePlaybackOpen(page, '');
  load(page, 1);
  load(other, 2);
  calls.length = 0;
  pageGone(page);
  assert.deepEqual(calls, [['remove', '1']]);
});
