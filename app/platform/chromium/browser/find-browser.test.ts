import assert from 'node:assert/strict';
import { test } from 'node:test';
import { browserPlaces } from './find-browser';

test('the browser is looked for where each system keeps it', () => {
  const cases: [NodeJS.Platform, Record<string, string>, first: string, last: string][] = [
    ['linux', { PATH: '/usr/bin::/snap/bin' }, '/usr/bin/chromium', '/snap/bin/microsoft-edge'],
    [
      'win32',
      {
        ProgramFiles: 'C:\\Programme',
        'ProgramFiles(x86)': 'C:\\Programme (x86)',
        LOCALAPPDATA: 'C:\\Users\\Ana\\AppData\\Local',
      },
      'C:\\Programme (x86)\\Microsoft\\Edge\\Application\\msedge.exe',
      'C:\\Users\\Ana\\AppData\\Local\\Google\\Chrome\\Application\\chrome.exe',
    ],
    [
      'win32',
      { ProgramFiles: 'C:\\Programme' },
      'C:\\Programme\\Microsoft\\Edge\\Application\\msedge.exe',
      'C:\\Programme\\Google\\Chrome\\Application\\chrome.exe',
    ],
  ];
  for (const [system, environment, first, last] of cases) {
    const places = browserPlaces(system, environment);
    assert.deepEqual([places.at(0), places.at(-1)], [first, last], system);
  }
});
