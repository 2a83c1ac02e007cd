/*
 * Checks the pure parts of updating and of the file association, without a registry or an
 * installer: reading and comparing the versions in file names, building the arguments for `reg`,
 * and reading its answers.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { associationWrites, readAssociation } from './file-association';
import { compareVersions, installerVersion } from './installer-file';

test('only installers are taken for updates, and the older of two versions is known', () => {
  const versions = {
    'Tavolen Setup 1.2.0.exe': '1.2.0',
    'tavolen setup v1.2.msi': '1.2',
    'MorvaneSetup_1.0.0.1-beta.exe': '1.0.0.1',
    'Tavolen Setup 1.exe': null,
    'Tavolen Setup 1.2.3.4.5.exe': null,
    'Tavolen Setup 1.2.zip': null,
    'My Tavolen Setup 1.2.exe': null,
  };
  for (const [name, version] of Object.entries(versions)) {
    assert.equal(installerVersion(name), version, name);
  }
  // Numbers are compared, not text, and missing ones count as 0: 1.1 equals 1.1.0, and 1.10 is
  // newer since 10 is above 1.
  const order = ['1.0.9', '1.1', '1.1.0.1', '1.2', '1.10'].map((version) =>
    Math.sign(compareVersions(version, '1.1.0')),
  );
  assert.deepEqual(order, [-1, 0, 1, 1, 1]);
});

test('show files open with the program that the registry names, in whatever language it answers', () => {
  const writes = associationWrites('C:\\Tavolen\\Tavolen.exe');
  // Two programs with three values each, and one value for each of the two extensions.
  assert.equal(writes.length, 8);
  assert.deepEqual(writes[2], [
    'add',
    'HKCU\\Software\\Classes\\Tavolen.Show\\shell\\open\\command',
    '/ve',
    '/t',
    'REG_SZ',
    '/d',
    '"C:\\Tavolen\\Tavolen.exe" "%1"',
    '/f',
  ]);
  // The name in brackets changes with the language of Windows, so the reading may rely only on
  // REG_SZ and what follows it.
  const printed = (value: string) =>
    `\r\nHKEY_CURRENT_USER\\Software\\Classes\\x\r\n    (Standard)    REG_SZ    ${value}\r\n\r\n`;
  const command = '"C:\\T.exe" "%1"';
  assert.deepEqual(
    [
      readAssociation(printed('tavolen.show'), printed(command)),
      readAssociation(printed('Other.Show'), printed(command)),
      readAssociation(printed('Tavolen.Show'), undefined),
      readAssociation(undefined, undefined),
    ],
    [
      { registered: true, command },
      { registered: false, command },
      { registered: false, command: '' },
      { registered: false, command: '' },
    ],
  );
});
