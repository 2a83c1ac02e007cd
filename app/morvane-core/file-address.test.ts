/*
 * Checks that paths of both kinds of system turn into `file:` addresses and back without loss.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { fromFileAddress, toFileAddress } from './file-address';

test('every path has an address that leads back to it', () => {
  // A literal `%` must become `%25`, or decoding would read it as an escape.
  const cases: [path: string, address: string][] = [
    ['/home/op/Bell #1?.wav', 'file:///home/op/Bell%20%231%3F.wav'],
    ['/home/op/50% \\ odd.wav', 'file:///home/op/50%25%20%5C%20odd.wav'],
    ['C:\\Show\\a b.wav', 'file:///C:/Show/a%20b.wav'],
    ['\\\\server\\share\\Bell.wav', 'file://server/share/Bell.wav'],
  ];
  for (const [path, address] of cases) {
    assert.equal(toFileAddress(path), address);
    assert.equal(fromFileAddress(address), path);
  }
});
