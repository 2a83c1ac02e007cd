/*
 * Tests the export with real files and the `unzip` program, and the records with settings and
 * adapters made by hand. The dialogs are answered from a list, in the order in which the exports
 * ask.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { answerDialogs, dialogPage as page } from '../../../test/support/page-dialogs';
import { unzipProgram } from '../../../test/support/systems';
import { temporaryFolder } from '../../../test/support/temporary-folder';
import { sanitize } from '../../morvane-core/settings/sanitize';
import { exportDiagnostics } from './export';
import { normalizePlaybackStartupLatency, systemRecord } from './records';

test('the package holds records and logs, and replaces none unasked', unzipProgram, async () => {
  const folder = temporaryFolder();
  const logFolder = path.join(folder, 'logs');
  mkdirSync(path.join(logFolder, 'old'), { recursive: true });
  writeFileSync(path.join(logFolder, 'today.jsonl'), '{"type":"note"}\n');
  writeFileSync(path.join(logFolder, 'old/before.jsonl'), '');
  // One second after the start of 1970, so that the log in the upper folder is the newest.
  utimesSync(path.join(logFolder, 'old/before.jsonl'), 1, 1);
  const chosen = path.join(folder, 'for support');
  // The answers are places of buttons: 0 is Cancel, 1 is Replace.
  const KEEP = 0;
  const REPLACE = 1;
  // The first export asks for a path alone, as nothing stands there yet. The other two ask for a
  // path and then about the file that the first one left.
  const needs = {
    dialogs: answerDialogs([chosen, chosen, KEEP, chosen, REPLACE]),
    date: () => new Date('2026-03-01T18:04:05Z'),
    logFolder,
    documentsFolder: Promise.resolve(folder),
  };

  assert.deepEqual(await exportDiagnostics(page, needs, { 'a.json': { first: true } }), {
    ok: true,
    path: `${chosen}.zip`,
  });
  const read = (name: string) => execFileSync('unzip', ['-p', `${chosen}.zip`, name]).toString();
  // Tests the whole archive; a failure of `unzip` throws here.
  execFileSync('unzip', ['-t', `${chosen}.zip`]);
  assert.equal(read('today.jsonl'), '{"type":"note"}\n');
  assert.deepEqual(JSON.parse(read('a.json')), { first: true });

  // Compared byte by byte after the refusal, so a file that was written anew would be noticed.
  const before = readFileSync(`${chosen}.zip`);
  assert.deepEqual(await exportDiagnostics(page, needs, {}), { ok: false, canceled: true });
  assert.deepEqual(readFileSync(`${chosen}.zip`), before);
  // A log folder that doesn't exist leaves the package without a log, but the export still
  // succeeds.
  assert.ok(
    (await exportDiagnostics(page, { ...needs, logFolder: '/nowhere' }, { 'b.json': {} })).ok,
  );
  assert.equal(read('b.json'), '{}');
});

test('a start-up latency counts from 0 to a minute, and devices are those of the default profiles', () => {
  const isTaken = (latencyMs: unknown) =>
    normalizePlaybackStartupLatency({ latencyMs } as { latencyMs: number }, new Date(0)) !== null;
  // Both ends of the range belong to it; half a millisecond more does not.
  assert.deepEqual([0, 60_000, 60_000.5, -1, 'soon', undefined].map(isTaken), [
    true,
    true,
    false,
    false,
    false,
    false,
  ]);

  // The default profile stands second, so that taking simply the first would fail.
  const outputProfiles = [
    { id: 'a', systemDevice: 'Foyer', isDefault: false },
    { id: 'b', systemDevice: 'Stage', isDefault: true, outputChannels: 8 },
  ];
  const machine = { system: 'Linux', release: '6', architecture: 'x64', cpu: '', memoryBytes: 1 };
  // The loopback address comes first and has to be passed over.
  const adapters = ['127.0.0.1', '10.0.0.7'].map((address) => ({
    id: address,
    name: address,
    address,
    netmask: '',
    mac: '',
  }));
  const { audio, network } = systemRecord(
    sanitize({ audio: { outputProfiles } }),
    machine,
    [],
    adapters,
  );
  assert.deepEqual([audio.device, audio.outputChannels, network.localIp], ['Stage', 8, '10.0.0.7']);
});
