import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate as otherWorkDone } from 'node:timers/promises';
import type { ActiveCue } from '../../playback';
import type { Services } from '../../services';
import { createVoiceGains } from './voice-gains';

const active = { cue: {} } as ActiveCue;

test('a voice gets the newest level, one at a time, and none that it has', async () => {
  const sent: number[] = [];
  const noted: string[] = [];
  let answer = (_ok: boolean) => {};
  let level = 0;
  const gains = createVoiceGains(
    {
      watchdogLog: (event: string) => noted.push(event.replace('global-mixer-snapshot-', '')),
      transport: { getVoice: () => ({ engine: 'wasapi', id: 1 }) },
      bridge: {
        nativePlaybackSetVoiceOutputMatrix(_voice: number, [gain]: [number]) {
          sent.push(gain);
          return new Promise((resolve) => {
            answer = (ok) => resolve({ ok, status: ok ? 'ok' : 'engine has gone' });
          });
        },
      },
    } as unknown as Services,
    () => ({ left: [level], right: [] }),
  );
  const set = (next: number) => {
    level = next;
    return gains.apply(active);
  };

  const first = set(0.1);
  set(0.2);
  set(0.1);
  const last = set(0.3);
  answer(true);
  await otherWorkDone();
  assert.deepEqual(sent, [0.1, 0.3]);
  answer(true);
  await Promise.all([first, last]);
  await set(0.3);
  assert.deepEqual(sent, [0.1, 0.3]);

  const refused = set(0.4);
  answer(false);
  await assert.rejects(refused, /engine has gone/);
  const again = set(0.4);
  answer(true);
  await again;
  assert.deepEqual(sent, [0.1, 0.3, 0.4, 0.4]);
  assert.deepEqual(noted, ['applied', 'failed', 'applied']);
});
