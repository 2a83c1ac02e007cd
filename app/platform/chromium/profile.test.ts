import assert from 'node:assert/strict';
import { test } from 'node:test';
import { profileFor } from './profile';

test('a browser keeps its profile where it may write', () => {
  const folder = '/home/anna/.config/Tavolen/Browser';
  for (const [program, expected] of [
    ['/usr/bin/chromium', folder],
    ['/snap/bin/chromium', '/home/anna/snap/chromium/common/Tavolen'],
  ] as const) {
    assert.equal(profileFor(program, folder, '/home/anna'), expected);
  }
});
