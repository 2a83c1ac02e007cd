/*
 * Checks that a refused request moves on to the next program, using fake programs that come first
 * in `PATH`. The fake `systemd-inhibit` fails at once, and the fake `xset` leaves a file as proof
 * that it was called.
 */
import assert from 'node:assert/strict';
import { existsSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { wakefulPrograms } from '../../test/support/systems';
import { temporaryFolder } from '../../test/support/temporary-folder';
import { until } from '../../test/support/until';
import { keepDisplayAwake } from './keep-awake';

test('the display stays awake where the system refuses it', wakefulPrograms, async (t) => {
  const folder = temporaryFolder();
  const program = (name: string, script: string) =>
    writeFileSync(path.join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  program('systemd-inhibit', 'exit 1');
  program('xset', 'touch "$0.$1.$2"');
  const { PATH, XDG_CURRENT_DESKTOP } = process.env;
  // The old `PATH` stays behind the folder because the scripts still need `sh` and `touch`. An
  // empty desktop name keeps the programs of particular desktops out of the list.
  Object.assign(process.env, { PATH: `${folder}:${PATH}`, XDG_CURRENT_DESKTOP: '' });
  const awake = keepDisplayAwake();
  t.after(() => {
    awake?.end();
    Object.assign(process.env, { PATH, XDG_CURRENT_DESKTOP: XDG_CURRENT_DESKTOP ?? '' });
  });
  await until('a sign of life for X', () => existsSync(path.join(folder, 'xset.s.reset')));
  assert.ok(awake?.active);
  awake.end();
  // `end()` counts at once, without waiting for the program to exit.
  assert.ok(!awake.active);
});
