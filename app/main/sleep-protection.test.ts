import assert from 'node:assert/strict';
import { mock, test } from 'node:test';
import { createSleepProtection } from './sleep-protection';

test('one blocker at a time keeps the display awake, unless protection is exactly off', (t) => {
  const log = mock.method(console, 'log', () => {});
  t.after(() => log.mock.restore());
  const blockers: { id: number; active: boolean; end(): void }[] = [];
  const { applySystemSleepProtection } = createSleepProtection(() => {
    const blocker = {
      id: blockers.length + 1,
      active: true,
      end() {
        blocker.active = false;
      },
    };
    blockers.push(blocker);
    return blocker;
  });

  const steps: [enabled: unknown, active: boolean[], line: string][] = [
    [false, [], 'already inactive'],
    [undefined, [true], 'started'],
    [true, [true], 'already active'],
    [false, [false], 'stopped'],
    [true, [false, true], 'started'],
  ];
  for (const [enabled, active, line] of steps) {
    log.mock.resetCalls();
    applySystemSleepProtection(enabled);
    assert.deepEqual(
      blockers.map((blocker) => blocker.active),
      active,
    );
    assert.equal(log.mock.calls[0]?.arguments[0], `[Tavolen] sleep blocker ${line}`);
  }
});
