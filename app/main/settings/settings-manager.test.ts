/*
 * Puts the settings manager to work on real files: when it writes, what it reads anew, how parts
 * are merged, and what remains after a broken file, a failed write or a killed process. Before
 * each test a fresh folder, file path and manager are set in shared variables, which some tests
 * set again for each of their cases. Inode and time of change tell whether a file was left alone,
 * replaced or merely renamed.
 */
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { build } from 'esbuild';
import { temporaryFolder } from '../../../test/support/temporary-folder';
import { DEFAULT_SETTINGS } from '../../morvane-core/settings/defaults';
import { createSettingsManager, type SettingsManager } from './settings-manager';

let userData: string;
let path: string;
let settings: SettingsManager;

beforeEach(() => {
  userData = temporaryFolder();
  path = join(userData, 'settings.json');
  settings = createSettingsManager(userData);
});

const written = () => readFileSync(path, 'utf8');

// The first load finds no file and writes the defaults. After that, neither loading nor saving the
// same values may touch it.
test('the file is written when a setting changes, and only then', async () => {
  const first = await settings.load();
  assert.equal(first.settings.project.defaultProjectFolder, join(userData, 'Projects'));
  assert.equal(written(), JSON.stringify(first.settings, null, 2));

  // Nanoseconds as a bigint show even a rewrite with the same text shortly afterwards.
  const { mtimeNs } = statSync(path, { bigint: true });
  const unchanged = await settings.load();
  // The strict comparison asks for the same object: while size, time and inode of the file stay
  // the same, it isn't parsed again.
  assert.equal((await settings.load()).settings, unchanged.settings);
  await createSettingsManager(userData).load();
  await settings.save(unchanged.settings);
  await settings.save(undefined);
  assert.equal(statSync(path, { bigint: true }).mtimeNs, mtimeNs);

  await settings.save({ confirmations: { deleteCue: false } });
  assert.equal((await settings.load()).settings.confirmations.deleteCue, false);
  // No temporary file may stay behind after the writes.
  assert.deepEqual(readdirSync(userData), ['settings.json']);
});

test('what was edited by hand is read anew, with a byte-order mark too', async () => {
  await settings.load();
  for (const text of [
    '{"recovery":{"intervalMinutes":7}}',
    '\uFEFF{"recovery":{"intervalMinutes":8}}',
  ]) {
    // The manager has settings in memory by now, and must notice that the file has changed.
    writeFileSync(path, text);
    const { settings: read } = await settings.load();
    assert.equal(String(read.recovery.intervalMinutes), /\d/.exec(text)?.[0]);
    // What was left out gets its default and the tidied text is written back, which also drops the
    // byte-order mark.
    assert.equal(written(), JSON.stringify(read, null, 2));
  }
});

test('a part of the settings is laid over the others, also by several at once', async () => {
  const midi = { profiles: [{ id: 'desk', name: 'Desk' }] };
  await settings.save({ shortcuts: { keyboard: { go: 'G' } }, control: { midi } });
  // Each save reads, merges and writes. If the two overlapped, the later write would undo the part
  // that the other one stored.
  await Promise.all([
    settings.save({ audio: { masterDb: -6 } }),
    settings.save({ shortcuts: { keyboard: { stop: 'S' } } }),
  ]);
  const stored = (await settings.load()).settings;
  assert.equal(stored.audio.masterDb, -6);
  // 'G' outlives the save of `stop`, since records are merged key by key.
  assert.deepEqual([stored.shortcuts.keyboard.go, stored.shortcuts.keyboard.stop], ['G', 'S']);

  await settings.save({ recovery: { intervalMinutes: 7 } });
  const restored = await settings.restoreDefaults();
  assert.ok(restored.ok);
  assert.equal(restored.settings.shortcuts.keyboard.go, 'Space');
  assert.equal(restored.settings.control.midi.profiles, undefined);
  // Restoring resets shortcuts and devices, but the recovery interval stays at 7.
  assert.equal(restored.settings.recovery.intervalMinutes, 7);
});

test('a file that cannot be read stays until a whole document replaces it, and is kept then', async () => {
  // Each of these fails at another step: parsing the text, finding a record in it, or reading it
  // at all. The functions use `path` when they are called, so they follow the new folder of each
  // round.
  const broken: [what: string, make: () => void][] = [
    ['half a text', () => writeFileSync(path, '{"audio": {"eng')],
    ['no record', () => writeFileSync(path, '[]')],
    ['a folder', () => mkdirSync(path)],
  ];
  for (const [what, make] of broken) {
    userData = temporaryFolder();
    path = join(userData, 'settings.json');
    settings = createSettingsManager(userData);
    make();
    const before = statSync(path, { bigint: true });

    const loaded = await settings.load();
    assert.ok(!loaded.ok && loaded.error !== '', what);
    assert.equal(loaded.settings.audio.engine, 'wasapi-shared');
    // Four sections are not all of them, so this counts as a part. Storing it would replace the
    // unreadable file with defaults for the rest.
    const refused = await settings.save({ audio: {}, video: {}, network: {}, control: {} });
    assert.ok(!refused.ok && refused.error.includes(loaded.error), what);
    assert.deepEqual(statSync(path, { bigint: true }).mtimeNs, before.mtimeNs);

    assert.ok((await settings.save({ ...DEFAULT_SETTINGS, recovery: { intervalMinutes: 9 } })).ok);
    assert.equal((await settings.load()).settings.recovery.intervalMinutes, 9);
    // The same inode proves that the old file itself was moved aside, whatever it was.
    assert.equal(
      statSync(join(userData, 'settings.unreadable.json'), { bigint: true }).ino,
      before.ino,
    );
  }
});

test('a save that fails says why and leaves everything as it was', async () => {
  // The readable text takes the plain write. The broken one is first moved aside and has to be
  // moved back when the write fails.
  await settings.load();
  // What can't be written to, for root either.
  for (const text of [written(), '{"audio"']) {
    writeFileSync(path, text);
    mkdirSync(`${path}.${process.pid}.tmp`, { recursive: true });
    // A whole document is needed here, since a part would be refused for the broken text before
    // anything is written.
    const saved = await settings.save({ ...DEFAULT_SETTINGS, recovery: { intervalMinutes: 9 } });
    assert.ok(!saved.ok && saved.error.includes('EISDIR'));
    assert.equal(written(), text);
    assert.ok(!existsSync(join(userData, 'settings.unreadable.json')));
  }
});

// The child process saves in an endless loop, with minutes from 1 to 60 and then from 1 again, so
// that successive saves differ and really write.
test('whenever the process is killed while it saves, the file is whole', async () => {
  // In one file, since this many starts would take long otherwise.
  const program = join(temporaryFolder(), 'save.mjs');
  await build({
    bundle: true,
    platform: 'node',
    format: 'esm',
    outfile: program,
    stdin: {
      resolveDir: import.meta.dirname,
      contents: `
        import { createSettingsManager } from './settings-manager';
        const settings = createSettingsManager(process.argv[2]);
        for (let minutes = 1; ; minutes = (minutes % 60) + 1) {
          const saved = await settings.save({ recovery: { intervalMinutes: minutes } });
          if (!saved.ok) throw new Error(saved.error);
          if (minutes === 2) console.log('saving');
        }`,
    },
  });
  async function killWhileSaving(folder: string) {
    const saving = spawn(process.execPath, [program, folder], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    // The first output comes after two saves, so there is a file to check from then on.
    await once(saving.stdout, 'data');
    // A random delay of up to 30 ms lets the kill strike at different points of a save.
    await wait(Math.random() * 30);
    saving.kill('SIGKILL');
    await once(saving, 'exit');
    JSON.parse(readFileSync(join(folder, 'settings.json'), 'utf8'));
    assert.ok((await createSettingsManager(folder).load()).ok);
  }
  // Five folders with ten kills each make 50 tries. Within a folder they run one after the other,
  // so that each start meets what the last kill left.
  await Promise.all(
    Array.from({ length: 5 }, async () => {
      const folder = temporaryFolder();
      for (let kill = 0; kill < 10; kill += 1) await killWhileSaving(folder);
      // What the last crash left behind goes.
      const saved = await createSettingsManager(folder).save({
        confirmations: { deleteCue: false },
      });
      assert.ok(saved.ok);
      // The closing save changes a setting and so writes, which also has to clear away the
      // temporary files of the killed processes.
      assert.deepEqual(readdirSync(folder), ['settings.json']);
    }),
  );
});
