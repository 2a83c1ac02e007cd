import assert from 'node:assert/strict';
import {
  chmodSync,
  copyFileSync,
  existsSync,
  readFileSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import test from 'node:test';
import { createHandClock } from '../../../test/support/clock';
import { makeMedia } from '../../../test/support/media';
import { shellScripts } from '../../../test/support/systems';
import { temporaryFolder } from '../../../test/support/temporary-folder';
import { until } from '../../../test/support/until';
import { createInspection } from './inspection';
import { mayBeMedia } from './may-be-media';

const clock = createHandClock();
const folder = temporaryFolder();

test('a file is inspected once, and again when it was written anew', async () => {
  let remembers = true;
  const inspection = createInspection({
    clock,
    ffprobe: 'ffprobe',
    usesProbeCache: async () => remembers,
  });
  // Given to the program as it stands, this name would be an option.
  const file = path.join(folder, '-i.wav');
  copyFileSync(await makeMedia({ type: 'wav', seconds: 2, sound: [440] }), file);
  const relative = path.relative(process.cwd(), file);
  const inspect = () => inspection.inspectMediaWithFfprobe(` ${relative} `);

  const first = await inspect();
  assert.ok(first.ok, JSON.stringify(first));
  assert.equal(first.durationSeconds, 2);
  assert.equal(first.sourcePath, relative);
  assert.deepEqual(await inspect(), { ...first, cacheHit: true });

  remembers = false;
  assert.deepEqual(await inspect(), first);
  remembers = true;
  utimesSync(file, 1, 1);
  assert.ok(!('cacheHit' in (await inspect())));
  assert.equal(inspection.clear(), 2);
});

test('what is no media file is refused with its reason', async () => {
  const text = path.join(folder, 'notes.txt');
  writeFileSync(text, 'Bell rings');
  const cases: [path: string, code: string, ffprobe?: string][] = [
    [' ', 'EMPTY_PATH'],
    ['HTTPS://stage/bell.wav', 'NON_LOCAL_SOURCE'],
    [path.join(folder, 'gone.wav'), 'FILE_NOT_FOUND'],
    [folder, 'NOT_A_FILE'],
    [text, 'FFPROBE_FAILED'],
    [text, 'FFPROBE_UNAVAILABLE', path.join(folder, 'no-such-program')],
  ];
  if (!shellScripts.skip) {
    cases.push([text, 'INVALID_JSON', program('echo text')]);
    cases.push([text, 'OUTPUT_LIMIT', program('head -c 9000000 /dev/zero')]);
  }
  for (const [filePath, code, ffprobe = 'ffprobe'] of cases) {
    const inspection = createInspection({ clock, ffprobe, usesProbeCache: async () => true });
    const answer = await inspection.inspectMediaWithFfprobe(filePath);
    assert.equal(!answer.ok && answer.code, code, JSON.stringify(answer));
  }
});

test('only what can be sound or a picture may be media, and what nobody could look at', async () => {
  const written = (name: string, content = 'The stage door is 4711.\n'.repeat(200)) => {
    const file = path.join(folder, name);
    writeFileSync(file, content, 'latin1');
    return file;
  };
  // As in many a database, something in it looks like the beginning of a picture.
  const database = `SQLite format 3${'\0'.repeat(2000)}\x7f\0\0\x80\x02\x04${'\0'.repeat(2000)}`;
  const cases: [file: string, may: boolean, ffprobe?: string][] = [
    [await makeMedia({ type: 'wav', seconds: 1, sound: [440] }), true],
    [await makeMedia({ type: 'mp3', seconds: 0.08, sound: [440] }), true],
    [await makeMedia({ type: 'png', seconds: 0.04, picture: '#ff0000' }), true],
    [written('id_rsa'), false],
    [written('passwords.txt'), false],
    [written('Cookies', database), false],
    [written('passwords.txt'), true, path.join(folder, 'no-such-program')],
  ];
  for (const [file, may, ffprobe = 'ffprobe'] of cases) {
    const inspection = createInspection({ clock, ffprobe, usesProbeCache: async () => false });
    assert.equal(mayBeMedia(await inspection.inspectMediaWithFfprobe(file)), may, file);
  }
});

test('the time limit of an inspection begins when its turn comes', shellScripts, async () => {
  const started = path.join(folder, 'started');
  const ffprobe = program(`echo >> ${started}; exec sleep 60`);
  const inspection = createInspection({ clock, ffprobe, usesProbeCache: async () => true });
  const codes: unknown[] = [];
  for (let i = 0; i < 9; i++) {
    const answer = inspection.inspectMediaWithFfprobe(process.execPath);
    answer.then((answer) => codes.push(!answer.ok && answer.code));
  }
  const programs = (count: number) =>
    until(`${count} programs`, () => existsSync(started) && statSync(started).size === count);

  await programs(8);
  await clock.move(15_000);
  assert.deepEqual(codes, Array(8).fill('TIMEOUT'));
  await programs(9);
  await clock.move(14_999);
  assert.equal(codes.length, 8);
  await clock.move(1);
  assert.equal(codes.length, 9);
});

test(
  'GO waits for its own file, and not for all that were imported with it',
  shellScripts,
  async () => {
    const begun = path.join(folder, 'begun');
    const ffprobe = program(
      `for file; do :; done; echo "$file" >> ${begun}; for i in $(seq 6000); do [ -e "$file.end" ] && break; sleep 0.01; done; echo {}`,
    );
    const inspection = createInspection({ clock, ffprobe, usesProbeCache: async () => true });
    const songs = Array.from({ length: 12 }, (_, i) => path.join(folder, `song ${i}`));
    for (const song of songs) writeFileSync(song, '');
    const programs = () =>
      existsSync(begun) ? readFileSync(begun, 'utf8').split('\n').length - 1 : 0;

    const imported = songs.map((song) => inspection.inspectMediaWithFfprobe(song));
    await until('the first turns', () => programs() === 8);
    const [last = ''] = songs.slice(-1);
    writeFileSync(`${last}.end`, '');
    assert.ok((await inspection.inspectMediaWithFfprobe(last, true)).ok);
    assert.equal(programs(), 9);

    for (const song of songs) writeFileSync(`${song}.end`, '');
    assert.ok((await Promise.all(imported)).every(({ ok }) => ok));
    assert.equal(programs(), songs.length, 'each file once');
  },
);

/** A program of its own in place of the real one. */
function program(script: string): string {
  const file = path.join(folder, `program-${script.length}`);
  writeFileSync(file, `#!/bin/sh\n${script}\n`);
  chmodSync(file, 0o755);
  return file;
}
