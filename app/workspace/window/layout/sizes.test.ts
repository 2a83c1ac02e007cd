import assert from 'node:assert/strict';
import { test } from 'node:test';
import { clampStoredRunningPanel, readLayout } from './sizes';

test('a stored layout is taken when it has sizes, and leaves room for the cue list', () => {
  const layout = { inspectorHeight: 240, sidebarWidth: 300 };
  const cases: [stored: string | null, read: ReturnType<typeof readLayout>][] = [
    [JSON.stringify({ ...layout, more: 1 }), layout],
    [JSON.stringify({ ...layout, sidebarWidth: '300' }), null],
    ['{"inspectorHeight":240}', null],
    ['null', null],
    ['{', null],
    [null, null],
  ];
  for (const [stored, read] of cases) assert.deepEqual(readLayout(stored), read, stored ?? '');
  assert.equal(clampStoredRunningPanel(1000, 1600), 560);
});
