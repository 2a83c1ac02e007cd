import assert from 'node:assert/strict';
import { test } from 'node:test';
import { normalizeSettingsNavigationTarget } from './settings-navigation';

test('a settings page is named by its id or by a record', () => {
  const cases: [target: unknown, expected: ReturnType<typeof normalizeSettingsNavigationTarget>][] =
    [
      [' audio ', { tabId: 'audio', source: '', refreshAudio: false }],
      [
        { tabId: ' Audio ', source: ' cue-problems ', refreshAudio: true },
        { tabId: 'Audio', source: 'cue-problems', refreshAudio: true },
      ],
      [
        { tabId: 'audio', refreshAudio: 'yes' },
        { tabId: 'audio', source: '', refreshAudio: false },
      ],
      ['', null],
      [{ source: 'cue-problems' }, null],
      [null, null],
      [undefined, null],
    ];
  for (const [target, expected] of cases) {
    assert.deepEqual(normalizeSettingsNavigationTarget(target), expected, JSON.stringify(target));
  }
});
