import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../../test/support/clock';
import type { Voice } from '../audio-transport';
import type { ActiveCue } from '../playback';
import type { Services } from '../services';
import { createMixer } from './create';
import { movingGains } from './levels/moving-gains';

test('a voice hears of no level before the engine has its sound, then of all that move it', async () => {
  const sent: number[] = [];
  let voice: Voice | null = null;
  const mixer = createMixer({
    clock: createHandClock(),
    bridge: {
      async nativePlaybackSetVoiceOutputMatrix(_voice: number, [gain]: [number]) {
        sent.push(gain);
        return { ok: true };
      },
    },
    settings: { set() {} },
    playback: { getMediaSeconds: () => 0, activeCues: () => [active] },
    transport: { getVoice: () => voice },
    video: { setVolume() {} },
    watchdogLog() {},
    get mixer() {
      return mixer;
    },
  } as unknown as Services);
  const active = { cue: { type: 'Audio' } } as ActiveCue;

  mixer.master.setDb(-20);
  assert.deepEqual(sent, []);
  voice = { engine: 'wasapi', id: 1 };
  await mixer.prepareForRelease(active);
  assert.deepEqual(sent, [0.1]);
  mixer.master.setDb(0);
  assert.deepEqual(sent, [0.1, 1]);
  Object.assign(movingGains(active), { transportFade: 0.5, duck: 0.5, envelope: 0.5 });
  await mixer.prepareForRelease(active);
  assert.deepEqual(sent, [0.1, 1, 0.5 ** 3]);
});
