import assert from 'node:assert/strict';
import { existsSync, mkdtempSync, readFileSync, rmSync, truncateSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, test } from 'node:test';
import { createWatchdogLog, type WatchdogLog } from './watchdog-log';

const page = { id: 1, kind: 'workspace' } as const;
const at = '2026-03-01T18:04:05.123Z';
const phase = '9B.1B-R2.3-D Persistent Watchdog Report Log';

let userData: string;
let enableLogging: boolean;
let now: string;

beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'watchdog-log-'));
  enableLogging = true;
  now = at;
});
afterEach(() => rmSync(userData, { recursive: true }));

function createLog() {
  return createWatchdogLog({
    userData,
    isOn: async () => enableLogging,
    date: () => new Date(now),
  });
}

function pathOfToday(log: WatchdogLog): string {
  const location = log.handlers.getWatchdogLogLocation(page);
  return 'path' in location ? location.path : '';
}

test('entries of any form become lines with their type, phase, time and process', async () => {
  const log = createLog();
  const write = log.handlers.writeWatchdogLog;
  const cases: [entry: unknown, line: object][] = [
    [{}, { type: 'watchdog-event', phase, at, process: 'main' }],
    [
      { process: 'renderer', type: '', cueId: 7, at: 'then', phase: 'GO' },
      { process: 'main', type: 'watchdog-event', cueId: 7, at: 'then', phase: 'GO' },
    ],
  ];
  for (const [entry] of cases) await write(page, entry as Record<string, unknown>);
  await log.handlers.writeWatchdogSessionSummary(page, { type: 'x', cues: 2 });
  await log.appendWatchdogLogEntry('plain text', 'audio-authority');

  const lines = readFileSync(pathOfToday(log), 'utf8').split('\n');
  assert.deepEqual(lines, [
    ...cases.map(([, line]) => JSON.stringify(line)),
    JSON.stringify({ type: 'watchdog-session-summary', cues: 2, phase, at, process: 'main' }),
    JSON.stringify({ message: 'plain text', type: 'audio-authority', phase, at, process: 'main' }),
    '',
  ]);
});

test('a line of 24000 characters stands whole, a longer one in short', async () => {
  const log = createLog();
  const frame = JSON.stringify({ message: '', type: 't', phase: 'p', at, process: 'main' }).length;
  const entry = (length: number) => ({
    message: 'm'.repeat(length - frame),
    type: 't',
    phase: 'p',
  });
  await log.appendWatchdogLogEntry(entry(24_000), '');
  await log.appendWatchdogLogEntry(entry(24_001), '');
  await log.appendWatchdogLogEntry({ type: 'y'.repeat(30_000) }, '');

  const [whole, short, wide] = readFileSync(pathOfToday(log), 'utf8').split('\n');
  assert.equal(whole?.length, 24_000);
  const rest = { phase: 'p', at, process: 'main', truncated: true, reason: 'm'.repeat(4000) };
  assert.equal(short, JSON.stringify({ type: 't', ...rest }));
  assert.equal(JSON.parse(wide ?? '').type, 'y'.repeat(200));
});

test('a day has its own file, which takes no more lines above 8 MiB', async () => {
  const log = createLog();
  now = '2026-03-01T23:59:59.999Z';
  const path = pathOfToday(log);
  await log.appendWatchdogLogEntry({}, '');
  truncateSync(path, 8 * 1024 * 1024);
  assert.deepEqual(await log.appendWatchdogLogEntry({}, ''), { ok: true, path });
  assert.deepEqual(await log.appendWatchdogLogEntry({}, ''), {
    ok: true,
    path,
    skipped: true,
    reason: 'watchdog-log-size-cap',
  });
  now = '2026-03-02T00:00:00.000Z';
  const next = await log.appendWatchdogLogEntry({}, '');
  assert.deepEqual(next, { ok: true, path: path.replace('03-01', '03-02') });
});

test('nothing is written while logging is off, and a failure is only answered', async () => {
  const log = createLog();
  enableLogging = false;
  const skipped = { ok: true, skipped: true, reason: 'logging-disabled' };
  assert.deepEqual(await log.appendWatchdogLogEntry({}, ''), skipped);
  assert.ok(!existsSync(join(userData, 'logs')));

  enableLogging = true;
  const endless: Record<string, unknown> = {};
  endless.self = endless;
  assert.equal((await log.appendWatchdogLogEntry(endless, '')).ok, false);
  assert.equal((await log.appendWatchdogLogEntry({}, '')).ok, true);
});
