import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../../../test/support/clock';
import type { ActiveCue } from '../../playback';
import type { Services } from '../../services';
import type { PlayerGraphs } from './player-graphs';
import { createWatchdogs } from './watchdogs';

type Player = { currentTime: number; ended: boolean; readyState: number; load(): void };

const TICK_MS = 100;

/** What happened to a cue within so many seconds, with when it did. Ticks may come late. */
async function watch(
  seconds: number,
  stands: (second: number) => Partial<ActiveCue & Player>,
  tickComesAfterMs = TICK_MS,
) {
  const clock = createHandClock();
  const begin = clock.now();
  const now = () => (clock.now() - begin) / 1000;
  const happened: string[] = [];
  const note = (what: string) => happened.push(`${now()} ${what}`);
  const player: Player = { currentTime: 0, ended: false, readyState: 4, load: () => note('load') };
  const active = { phase: 'playing', pausedAt: null, cue: {}, player } as unknown as ActiveCue;
  let runs = true;
  const watchdogs = createWatchdogs(
    {
      clock,
      log: () => {},
      watchdogLog: () => {},
      playback: {
        activeCues: () => (runs ? [active] : []),
        playMedia: async () => note('play'),
        stopActiveCue(_active: ActiveCue, { error }: { error: string }) {
          note(error);
          runs = false;
        },
      },
    } as unknown as Services,
    { wake: async () => {}, getContextState: () => 'running' } as unknown as PlayerGraphs,
  );
  clock.every(tickComesAfterMs, () => {
    const { currentTime = player.currentTime, readyState = 4, ...more } = stands(now());
    Object.assign(player, { currentTime, readyState });
    Object.assign(active, more);
    watchdogs.runPlaybackStallWatchdog(TICK_MS);
  });
  await clock.move(seconds * 1000);
  return happened;
}

test('a player that stands still is woken, then stopped; one that may stand still is left alone', async () => {
  const stall = (second: number) => ({ currentTime: Math.min(second, 5) });
  assert.deepEqual(await watch(20, stall), ['6.8 play', '9.2 Playback stalled - stopped safely']);
  assert.deepEqual(await watch(20, () => ({ readyState: 0 })), [
    '1.9 play',
    '4.3 load',
    '4.3 play',
    '8.5 Audio startup stalled at 00:00',
  ]);
  assert.deepEqual(await watch(20, (second) => ({ currentTime: second })), []);
  assert.deepEqual(await watch(20, () => ({ pausedAt: 1 })), []);
  assert.deepEqual(await watch(20, () => ({ phase: 'delay-out' })), []);
});

test('a player is not to blame for the time in which the page itself stood still', async () => {
  assert.deepEqual(await watch(50, () => ({ readyState: 0 }), 3000), []);
});
