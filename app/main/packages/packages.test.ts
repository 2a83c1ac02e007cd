/*
 * Exports shows to package files and imports them again through the handlers of createPackages,
 * with real files in a temporary folder and dialogs that are answered in advance. The first test
 * packs a show, unpacks it twice and packs the result once more. The second builds small archives,
 * spoils an entry, a name or a header, and expects a refusal that leaves the projects folder
 * empty. The worker process starts from build/app under the working directory, so the application
 * must have been built before.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { beforeEach, test } from 'node:test';
import { createHandClock } from '../../../test/support/clock';
import { answerDialogs, dialogPage as page } from '../../../test/support/page-dialogs';
import { unzipProgram } from '../../../test/support/systems';
import { temporaryFolder } from '../../../test/support/temporary-folder';
import { packArchive } from '../../platform/archive';
import type { Answer } from '../../platform/dialogs';
import { createPackages } from './requests';

let folder: string;
/** Where packages are unpacked. */
let projects: string;

beforeEach(() => {
  folder = temporaryFolder();
  projects = join(folder, 'Projects');
  mkdirSync(projects);
});

function packages(...answers: Answer[]) {
  return createPackages({
    appFolder: resolve('build/app'),
    clock: createHandClock(),
    dialogs: answerDialogs(answers),
    // Turns down a file that exists: the key written below has to be reported as missing, which
    // makes nine with the eight that were never written.
    mayBeMedia: async (file) => !file.endsWith('.pem'),
    date: () => new Date('2026-03-01T20:00:00Z'),
    folder: {
      getConfiguredProjectFolder: async () => projects,
      resolveProjectDialogPath: async (name) => join(projects, name),
    },
  });
}

async function exported(
  { exportMorvanePackage: add }: ReturnType<typeof createPackages>,
  show: object,
  projectName: string,
) {
  const data = JSON.stringify(show);
  const reply = await add(page, { data, at: 0, length: data.length, projectName });
  assert.ok(reply.ok && reply.outcome);
  return reply.outcome;
}

function media(name: string, content: string): string {
  const file = join(folder, name);
  writeFileSync(file, content);
  return file;
}

test('a package brings a show and each of its sounds once, and says what is missing', async () => {
  // Windows allows no such name, but may get the package.
  const rain = media(process.platform === 'win32' ? 'rain.mp3' : 'rain?.mp3', 'rain');
  // Four sources but two contents: the second holds the same bytes as the first, and the third is
  // the first path with a space before it. So mediaCount is 2.
  const files = [rain, media('rain again.wav', 'rain'), ` ${rain}`, media('wind.wav', 'wind')];
  const gone = Array.from({ length: 8 }, (_, i) => join(folder, `gone ${i}.wav`));
  gone.push(media('a private key.pem', 'secret'));
  const first = [...files, ...gone].map((file, i) => ({ id: i + 1, name: `Cue ${i + 1}`, file }));
  // A cue without an id is reported by its number, and one without a file is counted nowhere.
  const second = [{ number: '7', file: 'https://example.org/a.mp3' }, { name: 'Without a file' }];
  // The same cues stand in two places, yet the missing media must come to 9, not 18.
  const project = { cues: first, cuelists: [{ cues: first }, { cues: second }] };

  const filePath = join(folder, 'Gala.tavlp');
  // The path has no ending, and the package is still expected at Gala.tavlp. The number after it
  // answers the question about missing media: 0 cancels, 1 goes on.
  const ask = (...answers: Answer[]) =>
    exported(packages(join(folder, 'Gala'), ...answers), project, 'Gala: Act/1');
  const cancelled = await ask(0);
  assert.ok(cancelled.canceled && cancelled.missingMedia?.length === 9);
  assert.ok(!existsSync(filePath));
  const whole = await ask(1);
  assert.ok(!whole.canceled);
  const { mediaCount, missingMedia, externalMedia } = whole;
  assert.deepEqual([mediaCount, missingMedia.length], [2, 9]);
  assert.deepEqual(externalMedia, [{ cueId: '7', source: 'https://example.org/a.mp3' }]);
  if (!unzipProgram.skip) execFileSync('unzip', ['-t', filePath]);

  // The colon and the slash of 'Gala: Act/1' can't stay in a folder name. The second import finds
  // the folder taken and gets the next free number, counted from 2, while the project file inside
  // keeps its name.
  for (const name of ['Gala Act 1', 'Gala Act 1 (2)']) {
    const reply = await packages(filePath).importMorvanePackage(page);
    assert.ok(reply.ok && !reply.canceled);
    assert.equal(reply.importFolder, join(projects, name));
    assert.equal(reply.path, join(projects, name, 'project', 'Gala Act 1.tavl'));
    const show = JSON.parse(reply.data);
    assert.deepEqual(JSON.parse(readFileSync(reply.path, 'utf8')), show);
    assert.deepEqual(show.cues, show.cuelists[0].cues);
    const found: string[] = show.cues.map(({ file }: { file: string }) => file);
    const sounds = found.slice(0, 4).map((file) => readFileSync(file, 'utf8'));
    assert.deepEqual(sounds, ['rain', 'rain', 'rain', 'wind']);
    assert.ok(found[0]?.endsWith('0001_rain.mp3'));
    assert.deepEqual(found.slice(4), gone);
    assert.deepEqual([reply.mediaCount, reply.missingMedia.length], [2, 9]);

    // Packed once more, they get no second number.
    const cues = [{ file: found[3] }, { file: found[0] }];
    // One path is for the save dialog and one for the open dialog. Nothing is missing here, so no
    // question comes between.
    const again = packages(join(folder, 'Again.tavlp'), join(folder, 'Again.tavlp'));
    await exported(again, { cues }, 'Again');
    const second = await again.importMorvanePackage(page);
    assert.ok(second.ok && !second.canceled);
    const names = readdirSync(join(second.importFolder, 'media'));
    assert.deepEqual(names, ['0001_wind.wav', '0002_rain.mp3']);
  }
});

test('a package that is not sound leaves nothing behind', async () => {
  // Spelled in another way, so that a change of the archive's own names leaves these alone.
  const manifest = {
    packageFormat: 'Morvane.MVPACK',
    formatVersion: 1,
    projectName: '..',
    projectFile: 'project/./Gala.tavl',
  };
  // The first is in the package once the dot is resolved, the second isn't there, and the third
  // climbs out of it.
  const cues = ['media/./rain.mp3', 'media/gone.mp3', '../../etc/passwd'].map((file) => ({
    file: `__MVPACK_MEDIA__/${file}`,
  }));
  const content = {
    'manifest.json': JSON.stringify(manifest),
    'project/Gala.tavl': JSON.stringify({ cues }),
    'media/rain.mp3': 'rain',
  };
  type Change = (bytes: string) => string;
  const unpack = async (changed: Record<string, string>, change: Change = (same) => same) => {
    const entries = Object.entries({ ...content, ...changed });
    // Entries are stored uncompressed, so that their text can be found and replaced in the
    // finished bytes.
    const archive = packArchive(
      entries.map(([name, text]) => ({
        name,
        compress: false,
        content: () => [Buffer.from(text)],
      })),
      new Date(),
    );
    const file = join(folder, 'Gala.mvpack');
    const bytes = (await buffer(archive)).toString('latin1');
    writeFileSync(file, Buffer.from(change(bytes), 'latin1'));
    return packages(file).importMorvanePackage(page);
  };
  // The names given here have the 14 characters of media/rain.mp3, so the lengths and offsets that
  // the archive records still hold. All occurrences are replaced, since a ZIP has the name before
  // the file and again in its directory.
  const named =
    (name: string): Change =>
    (bytes) =>
      bytes.replaceAll('media/rain.mp3', name);
  /** The flags and the method with which each file is packed. */
  const headedBy =
    (how: string): Change =>
    (bytes) =>
      bytes.replaceAll('\x14\0\x08\x08\0\0', `\x14\0${how}`);
  // A field set to undefined drops out of the JSON, which gives a manifest without it.
  const manifestWith = (change: object) => ({
    'manifest.json': JSON.stringify({ ...manifest, ...change }),
  });

  // Each case has the entries to change, the change to the finished bytes, and the error expected.
  // The last two meet different limits: the show has about 6,000,000 values in 9 MB, over the
  // 4,000,000 allowed, while the manifest has 18,000,000 bytes, over its 16 MiB, and is refused
  // before it is read.
  const cases: [Record<string, string>, Change | undefined, error: RegExp][] = [
    [{}, named('../xx/rain.mp3'), /relative path/],
    [{}, named('..\\xx\\rain.mp3'), /relative path/],
    [{}, named('/edia/rain.mp3'), /absolute path/],
    [{}, named('C:\\ia\\rain.mp3'), /absolute path/],
    [{}, (bytes) => bytes.replaceAll('\0\0\xa4\x81', '\0\0\xff\xa1'), /holds a link/],
    [
      {},
      headedBy('\x09\x08\x08\0'),
      /packed anew .*, with a password\. Use the file as it was exp/,
    ],
    [{}, headedBy('\x08\x08\x09\0'), /packed anew .*, in a way that only such programs can read/],
    [{}, () => '7z\xbc\xaf\x27\x1c', /packed anew .*, as 7z/],
    [{}, () => '\n<!DOCTYPE html>', /Gala.mvpack is a web page .* Download the file itself/],
    [{}, () => '{"cues": []}', /something else, or is damaged/],
    [{}, (bytes) => bytes.replace('rainPK', 'ruinPK'), /damaged: media\/rain.mp3\. Copy it again/],
    [{}, (bytes) => bytes.slice(0, -30), /Gala.mvpack is cut off\. Copy it again/],
    [{}, () => '', /Gala.mvpack is empty/],
    [{ [`media/${'a'.repeat(300)}.mp3`]: '' }, undefined, /too long for this drive: a+\.mp3/],
    [{ 'media/rain?.mp3': '', 'media/rain .mp3': '' }, undefined, /become one .*: rain \.mp3/],
    [{ 'manifest.json': '{}' }, undefined, /not a supported/],
    [manifestWith({ formatVersion: 2 }), undefined, /newer .* \(v2\)/],
    [manifestWith({ projectFile: '../Gala.tavl' }), undefined, /project file is missing/],
    [{ 'project/Gala.tavl': '{"cues": [' }, undefined, /cut off/],
    [{ 'project/Gala.tavl': '{"hello": 1}' }, undefined, /no list of cues/],
    [{ 'project/Gala.tavl': `{"cues": [${'{},'.repeat(3e6)}{}]}` }, undefined, /too large/],
    [{ 'manifest.json': `[${'{},'.repeat(6e6)}{}]` }, undefined, /too large/],
  ];
  for (const [changed, change, error] of cases) {
    await assert.rejects(unpack(changed, change), error);
    assert.deepEqual(readdirSync(projects), [], String(error));
  }

  // Programs of Windows may write backslashes.
  const backslashes = (bytes: string) =>
    bytes.replaceAll('project/Gala', 'project\\Gala').replaceAll('media/rain', 'media\\rain');
  const reply = await unpack(
    manifestWith({ formatVersion: undefined, projectName: ' .ssh' }),
    backslashes,
  );
  assert.ok(reply.ok && !reply.canceled);
  assert.equal(reply.importFolder, join(projects, 'ssh'));
  // The rain is found despite the backslashes; the other two cues give one reason each, in their
  // order.
  assert.deepEqual(
    reply.missingMedia.map(({ reason }) => reason),
    ['Packaged media missing', 'Unsafe package path'],
  );

  // Windows would take these names for devices, and its Explorer couldn't delete the files.
  const cue = { file: '__MVPACK_MEDIA__/media/con .mp3' };
  // The project file is a bare list of cues here, which the import wraps in an object before it
  // hands the show over.
  const devices = await unpack(
    { ...manifestWith({ projectName: '.aux' }), 'project/Gala.tavl': JSON.stringify([cue]) },
    named('media/con .mp3'),
  );
  assert.ok(devices.ok && !devices.canceled);
  const [{ file }] = JSON.parse(devices.data).cues;
  // Without its dot, .aux becomes aux, and sanitizing that once more gives aux_. The cue follows
  // its medium to the new name.
  assert.equal(file, join(projects, 'aux_', 'media', 'con_ .mp3'));
  assert.equal(readFileSync(file, 'utf8'), 'rain');
});
