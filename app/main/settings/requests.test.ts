/*
 * Checks what a request for the settings sets off beyond its answer: news to the pages, protection
 * from sleep, and devices for the network. The settings managers are real and work in temporary
 * folders, while the network, the pages and the clock are replaced by functions that note what
 * reaches them. The order of requests within a test matters, since the handlers hold on to devices
 * that the file refused until a later save succeeds.
 */
import assert from 'node:assert/strict';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { createHandClock } from '../../../test/support/clock';
import { temporaryFolder } from '../../../test/support/temporary-folder';
import { until } from '../../../test/support/until';
import { sanitize } from '../../morvane-core/settings/sanitize';
import { createSettingsRequests } from './requests';
import { createSettingsManager } from './settings-manager';

/**
 * The kind decides what a failed save leads to: for 'workspace' the devices are kept and applied
 * all the same, for 'settings' nothing follows.
 */
const page = { id: 1, kind: 'settings' } as const;
const workspace = { id: 2, kind: 'workspace' } as const;

/**
 * Sleep protection and pages write to the same list, so `followed` shows their order too. Warnings
 * are caught, since a network that fails shows up there and not in the answer.
 */
function createRequests(t: TestContext, apply: () => Promise<{ ok: true; profiles: [] }>) {
  const warnings = t.mock.method(console, 'warn', () => {});
  const clock = createHandClock();
  const followed: unknown[] = [];
  const handlers = createSettingsRequests({
    clock,
    settings: createSettingsManager(temporaryFolder()),
    networkControl: { apply },
    // Without a workspace, restored defaults go to the network at once, so both requests of the
    // failing case run into its error.
    hasWorkspace: () => false,
    sleepProtection: { applySystemSleepProtection: (enabled) => followed.push(enabled) },
    sendToPages: ({ source }) => followed.push(source),
  });
  return { clock, followed, handlers, warnings: warnings.mock };
}

test('a save reaches the pages and the answer comes when the network fails or hangs', async (t) => {
  const failing = createRequests(t, () => Promise.reject(new Error('Port 8000 is taken')));
  const save = { systemProtection: { preventSystemSleep: false } };
  assert.ok((await failing.handlers.saveSettings(page, save)).ok);
  assert.ok((await failing.handlers.restoreDefaultSettings(page)).ok);
  // The save gives `false` for sleep and then its source. Restoring gives its source alone,
  // because it leaves sleep protection as it is.
  assert.deepEqual(failing.followed, [false, 'settings-save', 'advanced-restore-defaults']);
  assert.match(String(failing.warnings.calls[0]?.arguments), /Port 8000 is taken/);

  let asked = false;
  const hanging = createRequests(t, () => {
    asked = true;
    return new Promise(() => {});
  });
  const answers: boolean[] = [];
  const loaded = hanging.handlers.loadSettings(page);
  Promise.resolve(loaded).then(({ ok }) => answers.push(ok));
  // The clock may move only once the network was asked: the wait of 2000 ms starts right after
  // that call, and time that passed before would not count towards it.
  await until('the network', () => asked);
  await hanging.clock.move(1999);
  assert.deepEqual(answers, []);
  // 1999 + 1 reaches the limit of 2000 ms exactly, and the load answers with `ok` although the
  // network never does.
  await hanging.clock.move(1);
  assert.deepEqual(answers, [true]);
});

test('while the file cannot be read, the network goes by the defaults, then by the open show', async () => {
  const userData = temporaryFolder();
  const file = path.join(userData, 'settings.json');
  // Text that breaks off makes the file unreadable, so a save that brings only a part of the
  // settings is refused.
  writeFileSync(file, '{"audio": {"eng');
  const names: string[] = [];
  const handlers = createSettingsRequests({
    clock: createHandClock(),
    settings: createSettingsManager(userData),
    networkControl: {
      async apply({ profiles }, { osc }) {
        names.push(`${profiles.map(({ name }) => name)} ${osc.enabled}`);
        return { ok: true, profiles: [] };
      },
    },
    hasWorkspace: () => false,
    sleepProtection: { applySystemSleepProtection() {} },
    // A refused save must not tell the pages anything, or they would show settings that no file
    // holds.
    sendToPages: () => assert.fail('Nothing was stored.'),
  });
  await handlers.loadSettings(workspace);
  const ofShow = { network: { profiles: [{ name: 'Stage' }] } };
  assert.equal((await handlers.saveSettings(workspace, ofShow)).ok, false);
  await handlers.loadSettings(page);
  const ofWindow = { network: { profiles: [{ name: 'Other' }] } };
  assert.equal((await handlers.saveSettings(page, ofWindow)).ok, false);
  // The first load applies the defaults, the workspace's refused save applies 'Stage', and the
  // page's load finds 'Stage' still kept. The refused save of 'Other' adds no fourth entry.
  assert.deepEqual(names, ['Main Network true', 'Stage true', 'Stage true']);
  assert.equal(readFileSync(file, 'utf8'), '{"audio": {"eng');
});

test('restored defaults close no input before the workspace has said which devices its show keeps', async () => {
  const names: string[] = [];
  const handlers = createSettingsRequests({
    clock: createHandClock(),
    settings: createSettingsManager(temporaryFolder()),
    networkControl: {
      async apply({ profiles }) {
        names.push(...profiles.map(({ name }) => name));
        return { ok: true, profiles: [] };
      },
    },
    // With a workspace open, restoring skips the network and leaves it to the save that the
    // workspace sends in answer.
    hasWorkspace: () => true,
    sleepProtection: { applySystemSleepProtection() {} },
    sendToPages() {},
  });
  const ofShow = { network: { profiles: [{ name: 'Stage' }] } };
  await handlers.saveSettings(workspace, ofShow);
  await handlers.restoreDefaultSettings(page);
  await handlers.saveSettings(workspace, ofShow);
  // Had restoring applied the defaults, their profile would stand between the two.
  assert.deepEqual(names, ['Stage', 'Stage']);
});

test("a show's devices that the file can't take apply all the same, and are stored with the next change", async () => {
  const userData = temporaryFolder();
  const namesIn = (settings: object) => sanitize(settings).network.profiles.map(({ name }) => name);
  const told: string[][] = [];
  const handlers = createSettingsRequests({
    clock: createHandClock(),
    settings: createSettingsManager(userData),
    networkControl: { apply: async () => ({ ok: true, profiles: [] }) },
    hasWorkspace: () => false,
    sleepProtection: { applySystemSleepProtection() {} },
    sendToPages: ({ settings }) => told.push(namesIn(settings)),
  });
  // Loading first puts the file in place, so that the next write is the one for the show's
  // devices.
  await handlers.loadSettings(workspace);
  // The next write fails, for root too; a failed one clears its way.
  mkdirSync(path.join(userData, `settings.json.${process.pid}.tmp`));
  const ofShow = { network: { profiles: [{ name: 'Stage' }] } };
  assert.equal((await handlers.saveSettings(workspace, ofShow)).ok, false);
  const shown = await handlers.loadSettings(page);
  // The file still has its old devices here; 'Stage' comes from what the handlers lay over it.
  assert.deepEqual('settings' in shown && namesIn(shown.settings), ['Stage']);

  // This save names no devices, yet it stores 'Stage' along with the 7 minutes. The pages are told
  // once, as the failed save before it sent nothing.
  assert.ok((await handlers.saveSettings(page, { recovery: { intervalMinutes: 7 } })).ok);
  assert.deepEqual(told, [['Stage']]);
});
