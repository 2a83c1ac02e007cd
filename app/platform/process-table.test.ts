import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createProcessTable, processLister, tableOf } from './process-table';

test('each system tells its processes in its own form', () => {
  const stat = '42 (a) b (c d)) S 7 42 42 0 -1 4194304 99 0 0 0 150 25 8 9 20 0 1 0 60885 3133440';
  const cases: [NodeJS.Platform, line: string, found: object | null][] = [
    ['linux', stat, { id: 42, parent: 7, cpuSeconds: 1.75 }],
    ['linux', '', null],
    ['darwin', '   42     7  61:02.50', { id: 42, parent: 7, cpuSeconds: 3662.5 }],
  ];
  for (const [system, line, found] of cases) {
    assert.deepEqual(processLister(system).parse(line), found, line);
  }
});

test('this process is found with its times, and a lost lister is reported', async () => {
  const table = createProcessTable();
  const until = performance.now() + 50;
  while (performance.now() < until);
  const [first, second] = await Promise.all([table.read(), table.read()]);
  for (const processes of [first, second]) {
    const self = processes.find(({ id }) => id === process.pid);
    assert.equal(self?.parent, process.ppid);
    assert.ok(self.cpuSeconds >= 0.05 && self.cpuSeconds < 60);
  }
  table.end();

  const lost = tableOf({
    program: process.execPath,
    args: ['--version'],
    parse: () => null,
  });
  await assert.rejects(lost.read(), /node.* has ended/);
});
