/*
 * Hands made-up errors to `readRefusal` and `writeRefusal` and checks how their words begin. No
 * disk is touched: a code, a system call and sometimes a path are all that the two go by.
 */
import assert from 'node:assert/strict';
import path from 'node:path';
import { test } from 'node:test';
import { errorText } from '../../morvane-core/error-text';
import { readRefusal, writeRefusal } from './refusals';

/**
 * Absolute, as `isOfWriting` compares the folder of an error's path with that of the resolved
 * target.
 */
const folder = path.resolve('shows');
const show = path.join(folder, 'gala.tavl');

test('whoever saves reads in words why that was refused', () => {
  // The system is part of each case, so those of Windows are checked everywhere: a refused rename
  // means an open file there, but a closed folder on Linux.
  const refusals: [code: string, syscall: string, system: NodeJS.Platform, said: string][] = [
    ['EPERM', 'rename', 'win32', `Another program has this file open: ${show}`],
    ['EPERM', 'access', 'win32', `This file is write-protected: ${show}`],
    ['EPERM', 'open', 'win32', `Nothing may be written to this folder: ${folder}`],
    ['EACCES', 'access', 'linux', `This file is write-protected: ${show}`],
    ['EACCES', 'rename', 'linux', `Nothing may be written to this folder: ${folder}`],
    ['EROFS', 'open', 'darwin', `This drive is write-protected: ${folder}`],
    ['ENOSPC', 'write', 'linux', `There is no room left on the drive for ${show}`],
    ['ENOENT', 'open', 'win32', `This folder is not there: ${folder}`],
    ['ESTALE', 'open', 'linux', `The drive of this folder is gone: ${folder}`],
    ['EIO', 'fsync', 'linux', `${show} can't be written: EIO`],
  ];
  for (const [code, syscall, system, said] of refusals) {
    // Without `syscall` the error would not count as one of the system, and would come back
    // unchanged.
    const error = Object.assign(new Error(code), { code, syscall });
    const text = errorText(writeRefusal(show, error, system));
    assert.ok(text.startsWith(said), `${code} of ${syscall} on ${system}: ${text}`);
  }
});

test('of what is copied, the file that refuses is named', () => {
  const medium = path.join(folder, 'song.wav');
  // Reading has the first say. What it puts into words has a `code` but no `syscall`, so
  // `writeRefusal` leaves it alone. Without that, the first case would blame the folder, which the
  // medium and the show share.
  const refused = (code: string, rest: object) =>
    errorText(
      writeRefusal(show, readRefusal(medium, Object.assign(new Error('no'), { code, ...rest }))),
    );
  const refusals: [code: string, rest: object, said: string][] = [
    ['EACCES', { syscall: 'open', path: medium }, `This file may not be read: ${medium}`],
    ['EIO', { syscall: 'read' }, `${medium} can't be read: no`],
    ['ENOSPC', { syscall: 'write' }, `There is no room left on the drive for ${show}`],
    ['EACCES', { syscall: 'open', path: show }, `Nothing may be written to this folder: ${folder}`],
    ['ERR_OTHER', {}, 'no'],
  ];
  for (const [code, rest, said] of refusals) assert.ok(refused(code, rest).startsWith(said), said);
});
