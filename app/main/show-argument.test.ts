/*
 * Runs the search for a show among command line arguments against a folder with real files, with
 * one list of arguments for each rule.
 */
import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { findMorvaneProjectArg } from './show-argument';

test('the first argument that names an existing show file is found', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'show-argument-'));
  t.after(() => rmSync(folder, { recursive: true }));
  // A folder with a show's ending must not pass for a show.
  mkdirSync(join(folder, 'folder.tavl'));
  for (const name of ['a.TAVL', 'old.mvane', 'notes.txt']) writeFileSync(join(folder, name), '');

  // Quotes, spaces and upper case don't matter. With no existing file, the missing 'Typing
  // eror.tavl' is named, not the folder before it.
  const cases: [args: string[], show: string][] = [
    [['/usr/bin/tavolen', '--switch', `"${join(folder, 'a.TAVL')}"`, 'old.mvane'], 'a.TAVL'],
    [['folder.tavl', 'gone.tavl', 'bad\0.tavl', ' old.mvane '], 'old.mvane'],
    [['folder.tavl', 'Typing eror.tavl'], 'Typing eror.tavl'],
    [['notes.txt', ''], ''],
  ];
  for (const [args, show] of cases) {
    assert.equal(await findMorvaneProjectArg(args, folder), show && join(folder, show));
  }
});
