import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../test/support/clock';
import type { PageBridge } from '../bridge/page-bridge';
import type { Needs } from './services';
import { createWatchdogLog } from './watchdog-log';

/** A workspace of two cues, one of which runs, and whose player once got stuck. */
const areas = {
  settings: { document: { advanced: { logging: { enableLogging: true } } } },
  playback: { activeCues: () => [{}] },
  show: { visible: { cues: [{}, {}] } },
  mixer: { getLastPlaybackSnapshot: () => ({ stage: 'soft-recovery' }) },
} as unknown as Needs<'settings' | 'playback' | 'show' | 'mixer'>;

test('entries are numbered and dated, and their details go before that', async () => {
  const clock = createHandClock(new Date('2026-03-14T19:30:00Z'));
  const entries: unknown[] = [];
  const writeWatchdogLog = async (entry: unknown) => {
    entries.push(entry);
    return { ok: true };
  };
  const log = createWatchdogLog({ ...areas, bridge: { writeWatchdogLog } as PageBridge, clock });

  log('first');
  await clock.move(1500);
  log('second', { sequence: 'own' });

  const sessionStartedAt = '2026-03-14T19:30:00.000Z';
  assert.deepEqual(entries, [
    {
      type: 'first',
      sequence: 1,
      rendererAt: sessionStartedAt,
      sessionStartedAt,
      sessionRuntimeMs: 0,
    },
    {
      type: 'second',
      sequence: 'own',
      rendererAt: '2026-03-14T19:30:01.500Z',
      sessionStartedAt,
      sessionRuntimeMs: 1500,
    },
  ]);
});

test('a log that cannot be written is mentioned three times, and nobody else notices', async (t) => {
  const warn = t.mock.method(console, 'warn', () => {});
  const clock = createHandClock();
  for (const [what, writeWatchdogLog] of Object.entries({
    refused: async () => ({ ok: false, error: 'disk full' }),
    broken: () => {
      throw new Error('no bridge');
    },
  })) {
    warn.mock.resetCalls();
    const log = createWatchdogLog({
      ...areas,
      bridge: { writeWatchdogLog } as unknown as PageBridge,
      clock,
    });
    for (let entry = 0; entry < 5; entry += 1) log('event');
    await clock.move(0);
    assert.equal(warn.mock.callCount(), 3, what);
  }
});

test('a summary tells how the session stands', async () => {
  const entries: Record<string, unknown>[] = [];
  const writeWatchdogLog = async (entry: Record<string, unknown>) => {
    entries.push(entry);
    return { ok: entries.length > 1 };
  };
  const clock = createHandClock();
  const log = createWatchdogLog({ ...areas, bridge: { writeWatchdogLog } as PageBridge, clock });

  log('first');
  await clock.move(0);
  log('session-summary', { stage: 'exit-requested' });

  const { stage, activeCueCount, cueCount, lastSnapshot, logFailureCount } = entries[1] ?? {};
  assert.deepEqual(
    [stage, activeCueCount, cueCount, lastSnapshot, logFailureCount],
    ['exit-requested', 1, 2, { stage: 'soft-recovery' }, 1],
  );
});
