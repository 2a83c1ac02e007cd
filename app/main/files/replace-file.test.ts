/*
 * Replaces real files in a folder that is new for each test, then checks the content and often the
 * names in the folder, where a forgotten temporary would show. What a disk doesn't do on demand,
 * such as refusing a flush, comes from mocked functions of Node. These reach `replace-file.ts`
 * only after `spreadMocks`, which therefore follows the mocking.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import {
  chmodSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import files, { type FileHandle } from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { afterEach, beforeEach, type TestContext, test } from 'node:test';
import timers from 'node:timers/promises';
import { symbolicLinks } from '../../../test/support/systems';
import { insist, replaceFile } from './replace-file';

let folder: string;
let show: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'replace-file-'));
  show = join(folder, 'show.tavl');
});
afterEach(() => rmSync(folder, { recursive: true }));

/** Modules that have imported a function of Node by its name use the mocks of this test, too. */
function spreadMocks(t: TestContext): void {
  syncBuiltinESMExports();
  // Restoring alone would leave the named imports with the mocks, and later tests would meet them.
  t.after(() => {
    t.mock.restoreAll();
    syncBuiltinESMExports();
  });
}

test('text, bytes and streams become the whole file, which keeps its permissions', async () => {
  const contents: [string | Uint8Array | Readable, string][] = [
    ['née', 'née'],
    [Buffer.from([0x41, 0x42]), 'AB'],
    [Readable.from([Buffer.from('part 1, '), Buffer.from('part 2')]), 'part 1, part 2'],
  ];
  // Longer than the new texts, so that a file written over without being cut would show its old
  // end.
  writeFileSync(show, 'a much longer text than any of the new ones');
  chmodSync(show, 0o640);
  for (const [content, text] of contents) {
    await replaceFile(show, content);
    assert.equal(readFileSync(show, 'utf8'), text);
  }
  // Windows has but one bit for them.
  if (process.platform !== 'win32') assert.equal(statSync(show).mode & 0o777, 0o640);
  assert.deepEqual(readdirSync(folder), ['show.tavl']);
});

test('names may be as long as the disk allows, and each has a temporary file of its own', async () => {
  // 124 letters of two bytes and seven more signs make 255 bytes, so nothing could be appended.
  // Beyond 100 bytes the temporary is named by a hash of the whole name, which differs even though
  // only the act does.
  const longest = ['1', '2'].map((act) => `${'é'.repeat(124)} ${act}.tavl`);
  await Promise.all(longest.map((name) => replaceFile(join(folder, name), name)));
  for (const name of longest) assert.equal(readFileSync(join(folder, name), 'utf8'), name);
  assert.deepEqual(readdirSync(folder).sort(), longest);
});

test('a stream that breaks leaves the old file and nothing else, and the next write works', async () => {
  writeFileSync(show, 'old');
  // Breaks after its first piece, when the temporary already exists but hasn't been renamed.
  const broken = Readable.from(
    (function* () {
      yield 'half';
      throw new Error('The archive broke.');
    })(),
  );
  await assert.rejects(replaceFile(show, broken), /The archive broke/);
  assert.equal(readFileSync(show, 'utf8'), 'old');
  assert.deepEqual(readdirSync(folder), ['show.tavl']);

  // Uses the same temporary path again, as that depends only on the target and the process.
  await replaceFile(show, 'new');
  assert.equal(readFileSync(show, 'utf8'), 'new');
});

test('writes to one file at the same moment happen in order', async () => {
  // Holds its only piece back for 30 ms. Without the queue, "second" would be in place first and
  // then be replaced by "first".
  const slow = Readable.from(
    (async function* () {
      await new Promise((resolve) => setTimeout(resolve, 30));
      yield 'first';
    })(),
  );
  await Promise.all([replaceFile(show, slow), replaceFile(show, 'second')]);
  assert.equal(readFileSync(show, 'utf8'), 'second');
});

test('a link stays a link, also when its file does not exist yet', symbolicLinks, async () => {
  const link = join(folder, 'link.tavl');
  symlinkSync('show.tavl', link);
  // In the first round the link leads nowhere: `realpath` fails with ENOENT and `readlink` finds
  // the target. In the second round `realpath` succeeds.
  for (const text of ['made', 'replaced']) {
    await replaceFile(link, text);
    assert.equal(readFileSync(show, 'utf8'), text);
  }
  assert.deepEqual(readdirSync(folder).sort(), ['link.tavl', 'show.tavl']);
});

test('a drive that knows no permissions, links or flushing takes a file all the same', async (t) => {
  const refuse = (code: string) => async () => {
    throw Object.assign(new Error(code), { code });
  };
  const opened = await files.open(folder);
  await opened.close();
  // The class of the handles can't be imported, so its prototype is taken from one of them. Mocks
  // on it also work for handles that are opened later.
  const handle: FileHandle = Object.getPrototypeOf(opened);
  // As a USB stick does that everybody may write to, and a RAM disk of Windows.
  t.mock.method(handle, 'chmod', refuse('EPERM'));
  const sync = t.mock.method(handle, 'sync', refuse('EINVAL'));
  t.mock.method(files, 'realpath', refuse('EISDIR'));
  spreadMocks(t);

  // Only the second round calls `chmod`: before that there is no file whose mode could be kept.
  for (const text of ['made', 'replaced']) {
    await replaceFile(show, text);
    assert.equal(readFileSync(show, 'utf8'), text);
  }
  // This one says that the content is not on the disk.
  sync.mock.mockImplementation(refuse('EIO'));
  // EIO isn't among the codes that `isUnsupported` lets pass, so the save fails before the rename.
  await assert.rejects(replaceFile(show, 'lost'), /EIO/);
  assert.equal(readFileSync(show, 'utf8'), 'replaced');
});

test('what a crash left behind goes, what a running process writes stays', async () => {
  // Above the highest process number that Linux gives out, so nobody owns that file.
  const gone = 2 ** 22 + 1;
  // The parent process is alive while this runs. The last name has no number where the owner's
  // should be, so it isn't taken for a temporary.
  for (const name of [`show.tavl.${gone}.tmp`, `show.tavl.${process.ppid}.tmp`, 'show.tavl.tmp']) {
    writeFileSync(join(folder, name), '');
  }
  await replaceFile(show, 'new');
  assert.deepEqual(
    readdirSync(folder).sort(),
    ['show.tavl', `show.tavl.${process.ppid}.tmp`, 'show.tavl.tmp'].sort(),
  );
});

test('the end of the program waits for no drive to which it has written', () => {
  // Were the temporary file of this save still looked for, the file in its place would go.
  const program = `
    import { writeFileSync } from 'node:fs';
    import { replaceFile } from './replace-file.ts';
    const show = process.argv[1];
    await replaceFile(show, 'saved');
    writeFileSync(show + '.' + process.pid + '.tmp', '');
  `;
  const args = ['--import', 'tsx', '--input-type=module', '--eval', program, show];
  // Returns after the program has ended, and so after its `exit` handler has deleted whatever
  // `temporaries` still held. It throws if the program fails.
  execFileSync(process.execPath, args, { cwd: import.meta.dirname });
  assert.equal(readdirSync(folder).length, 2);
});

test('a refused rename is tried again for ten seconds', async (t) => {
  let waited = 0;
  // Adds up the waits instead of waiting, so ten seconds pass at once.
  t.mock.method(timers, 'setTimeout', async (ms: number) => {
    waited += ms;
  });
  spreadMocks(t);
  // Makes an attempt that fails the given number of times and succeeds from then on.
  const refusing = (times: number, code: string) => {
    const state = { calls: 0 };
    const attempt = async () => {
      state.calls += 1;
      if (state.calls <= times) throw Object.assign(new Error(code), { code });
    };
    return { state, attempt };
  };

  const scanned = refusing(2, 'EPERM');
  await insist(scanned.attempt);
  assert.equal(scanned.state.calls, 3);

  waited = 0;
  // 200 waits of 50 ms make the 10,000; the 201st refusal is thrown.
  await assert.rejects(insist(refusing(Number.POSITIVE_INFINITY, 'EBUSY').attempt), /EBUSY/);
  assert.equal(waited, 10_000);

  // A second call would succeed, so the single call shows that ENOENT isn't tried again.
  const missing = refusing(1, 'ENOENT');
  await assert.rejects(insist(missing.attempt), /ENOENT/);
  assert.equal(missing.state.calls, 1);
});
