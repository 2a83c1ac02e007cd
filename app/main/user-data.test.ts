/*
 * Checks where the user data lies on each system, that a folder which can't be written is named,
 * and how the items of a legacy folder are brought over. The file tests work on real folders below
 * a temporary parent that is made anew for each test. They call the migration several times in a
 * row, as successive starts would, and change the folders in between.
 */
import assert from 'node:assert/strict';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, mock, test } from 'node:test';
import { symbolicLinks } from '../../test/support/systems';
import { configureTavolenUserData, insistOnWritable, userDataFolder } from './user-data';

const MARKER = '.tavolen-migrated-from-morvane';
let parent: string;
let legacy: string;
let userData: string;

beforeEach(() => {
  parent = mkdtempSync(join(tmpdir(), 'user-data-'));
  // The two have to lie side by side, since the migration looks for the legacy folder next to the
  // user data. Neither exists yet when a test begins.
  legacy = join(parent, 'Morvane');
  userData = join(parent, 'Tavolen');
});
afterEach(() => {
  mock.restoreAll();
  rmSync(parent, { recursive: true });
});

test('each system has its place for the user data', () => {
  // System, home and environment, then the folder expected. The fourth item is written with the
  // separators of its own system, whichever system runs the test.
  const cases: [NodeJS.Platform, string, Record<string, string>, string][] = [
    ['win32', 'C:\\Users\\Ann', { APPDATA: 'D:\\Roaming' }, 'D:\\Roaming\\Tavolen'],
    ['win32', 'C:\\Users\\Ann', {}, 'C:\\Users\\Ann\\AppData\\Roaming\\Tavolen'],
    ['darwin', '/Users/ann', {}, '/Users/ann/Library/Application Support/Tavolen'],
    ['linux', '/home/ann', {}, '/home/ann/.config/Tavolen'],
    ['linux', '/home/ann', { XDG_CONFIG_HOME: '/data/config' }, '/data/config/Tavolen'],
  ];
  for (const [system, home, environment, folder] of cases) {
    assert.equal(userDataFolder(system, home, environment), folder);
  }
});

test('a folder that cannot be written is named', async () => {
  // The first call makes the folder and removes its probe file again, so nothing may be left in
  // it.
  await insistOnWritable(userData);
  assert.deepEqual(readdirSync(userData), []);
  rmSync(userData, { recursive: true });
  // Root may write everywhere else.
  writeFileSync(userData, '');
  // A file now stands where the folder should be, so making the folder fails whatever rights the
  // user has.
  await assert.rejects(insistOnWritable(userData), ({ message }) => message.includes(userData));
});

test('what the legacy folder holds is brought over once, and never over what is there', async () => {
  // Without a legacy folder the call makes the user-data folder and returns before it writes the
  // marker.
  await configureTavolenUserData(userData);
  assert.ok(!existsSync(join(userData, MARKER)), 'a legacy folder may still appear');

  mkdirSync(join(legacy, 'Recovery'), { recursive: true });
  writeFileSync(join(legacy, 'settings.json'), 'old settings');
  writeFileSync(join(legacy, 'startup-state.json'), 'old state');
  writeFileSync(join(legacy, 'Recovery', 'show.json'), 'snapshot');
  const january = new Date('2026-01-10T22:00:00Z');
  // A date long past tells a kept date from the time of the copy.
  utimesSync(join(legacy, 'Recovery', 'show.json'), january, january);
  // This one exists on both sides, so the legacy settings must not replace it.
  writeFileSync(join(userData, 'settings.json'), 'new settings');
  await configureTavolenUserData(userData);
  assert.equal(readFileSync(join(userData, 'settings.json'), 'utf8'), 'new settings');
  assert.equal(readFileSync(join(userData, 'startup-state.json'), 'utf8'), 'old state');
  const snapshot = join(userData, 'Recovery', 'show.json');
  assert.equal(readFileSync(snapshot, 'utf8'), 'snapshot');
  assert.deepEqual(statSync(snapshot).mtime, january);
  assert.match(readFileSync(join(userData, MARKER), 'utf8'), /^\d{4}-.*\.\d{3}Z$/);

  // The marker alone stops the copy now: the legacy settings are still there, and their place is
  // free again.
  rmSync(join(userData, 'settings.json'));
  await configureTavolenUserData(userData);
  assert.ok(!existsSync(join(userData, 'settings.json')));
});

test('an item that fails is tried again, and leaves no half copy', symbolicLinks, async () => {
  const warn = mock.method(console, 'warn', () => {});
  const broken = join(legacy, 'Recovery', 'broken link');
  mkdirSync(join(legacy, 'Recovery'), { recursive: true });
  writeFileSync(join(legacy, 'settings.json'), 'old settings');
  writeFileSync(join(legacy, 'Recovery', 'a.json'), 'snapshot');
  // Links are followed while copying, so one that leads nowhere makes the whole Recovery item
  // fail.
  symlinkSync('nowhere', broken);

  await configureTavolenUserData(userData);
  // Only Recovery is warned about. The startup state, which the legacy folder lacks, is passed
  // over and counts as no failure.
  assert.equal(warn.mock.callCount(), 1);
  assert.ok(existsSync(join(userData, 'settings.json')));
  assert.ok(!existsSync(join(userData, 'Recovery')));

  rmSync(broken);
  await configureTavolenUserData(userData);
  // The failed run wrote no marker, so this one tries again. The exact list also shows that no
  // folder with a half copy remains.
  assert.deepEqual(readdirSync(userData).sort(), [MARKER, 'Recovery', 'settings.json']);
});
