/*
 * Checks which page addresses get permissions, for folders of Linux and of Windows. The system is
 * passed in, so both sets of path rules are tested on whatever machine runs this.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { permissionsOf } from './page-permissions';

test('only pages from the application folder have permissions', () => {
  const unix = '/opt/Tavolen ö/app';
  const windows = 'C:\\Program Files\\Tavolen\\app';
  // An address is decoded and resolved before it is compared, so neither .. nor %2e%2e leads out
  // of the folder, and app-2 doesn't pass for app. Case counts on Linux but not on Windows.
  const cases: [NodeJS.Platform, folder: string, address: string, trusted: boolean][] = [
    ['linux', unix, 'file:///opt/Tavolen%20%C3%B6/app/settings/settings.html?tab=audio#top', true],
    ['linux', unix, 'file:///opt/Tavolen%20%C3%B6/app-2/settings.html', false],
    ['linux', unix, 'file:///opt/Tavolen%20%C3%B6/app/../other.html', false],
    ['linux', unix, 'file:///opt/Tavolen%20%C3%B6/app/%2e%2e/other.html', false],
    ['linux', unix, 'file:///opt/TAVOLEN%20%C3%B6/app/settings.html', false],
    ['linux', unix, 'file://server/opt/Tavolen%20%C3%B6/app/settings.html', false],
    ['linux', unix, 'http://localhost/opt/Tavolen%20%C3%B6/app/settings.html', false],
    ['linux', unix, 'about:blank', false],
    ['linux', unix, '', false],
    ['win32', windows, 'file:///c:/program%20files/Tavolen/APP/settings.html', true],
    ['win32', windows, 'file:///D:/Program%20Files/Tavolen/app/settings.html', false],
    ['win32', '\\\\server\\app', 'file://server/app/settings.html', false],
  ];
  // One permission is enough to look for, since a page gets the whole list or nothing.
  for (const [system, folder, address, trusted] of cases) {
    assert.equal(permissionsOf(address, folder, system).includes('midi'), trusted, address);
  }
});
