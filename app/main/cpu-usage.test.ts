/*
 * Feeds process tables made by hand, and a clock that moves only when told, into the measurement.
 * The cases build on each other, since each answer counts from the one before.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { RunningProcess } from '../platform/process-table';
import { createCpuUsage } from './cpu-usage';

test('all processes of the application count, since the last question', async () => {
  let now = 0;
  let processes: RunningProcess[] = [];
  const { getAppCpuUsage: ask } = createCpuUsage({
    clock: { now: () => now },
    cores: 4,
    readProcesses: async () => {
      if (processes.length === 0) throw new Error('No list.');
      return processes;
    },
  });
  const page = { id: 1, kind: 'workspace' } as const;
  const self = process.pid;
  const child = self + 1;
  // Numbered below its parent and listed before it, so one pass through the list would miss it.
  const grandchild = self - 1;
  const list = (...rows: [id: number, parent: number, cpuSeconds: number][]) =>
    rows.map(([id, parent, cpuSeconds]) => ({ id, parent, cpuSeconds }));

  // First 35 s of work, more than four cores manage in so short a time, so 100. Then 1 + 0.5 + 0.5
  // = 2 s within 2.5 s on 4 cores, which is 20. Last 0.04 s, which is 0.4 and rounds to 0.
  const cases: [processes: RunningProcess[], percent: number][] = [
    [list([grandchild, child, 5], [child, self, 20], [self, 1, 10], [1, 0, 900]), 100],
    // 2.5 s later: one new process, one that ended, another program that is busy.
    [list([child, self, 21], [self, 1, 10.5], [self + 2, child, 0.5], [1, 0, 910]), 20],
    [list([child, self, 21], [self, 1, 10.54], [self + 2, child, 0.5], [1, 0, 910]), 0],
  ];
  for (const [found, percent] of cases) {
    now += 2500;
    processes = found;
    assert.deepEqual(await ask(page), { ok: true, percent });
  }
  processes = [];
  assert.deepEqual(await ask(page), { ok: false, error: 'No list.' });
});
