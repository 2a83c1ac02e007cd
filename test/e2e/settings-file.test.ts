import assert from 'node:assert/strict';
import { readFileSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { DEFAULT_SETTINGS } from '../../app/morvane-core/settings/defaults';
import { startTavolen } from '../support/app';
import { freePorts, openOscPeer } from '../support/network';
import { startWithShow } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

test('the settings file changes with a setting alone, over several starts and with the log on', async (t) => {
  const userData = temporaryFolder();
  const file = path.join(userData, 'settings.json');
  const changedAt = () => statSync(file, { bigint: true }).mtimeNs;

  const first = await startTavolen({ userData });
  const switchLogOn = async () =>
    (await first.page('start')).evaluate(() =>
      PageBridge.saveSettings({ advanced: { logging: { enableLogging: true } } }),
    );
  const switched = await switchLogOn().finally(first.close);
  assert.ok(switched.ok, JSON.stringify(switched));
  const before = changedAt();

  const second = await startTavolen({ userData });
  t.after(second.close);
  const start = await second.page('start');
  const written = await start.evaluate(async () => {
    await PageBridge.loadSettings();
    return PageBridge.writeWatchdogLog({ type: 'note' });
  });
  assert.ok(written.ok && !('skipped' in written), JSON.stringify(written));
  assert.equal(changedAt(), before);
  await start.evaluate(() => PageBridge.saveSettings({ recovery: { intervalMinutes: 7 } }));
  assert.notEqual(changedAt(), before);
});

test('the application starts with half a settings file, which only whole settings replace', async (t) => {
  const userData = temporaryFolder();
  const file = path.join(userData, 'settings.json');
  const half = '{"recovery": {"interv';
  writeFileSync(file, half);
  const app = await startTavolen({ userData });
  t.after(app.close);
  const start = await app.page('start');

  const loaded = await start.evaluate(() => PageBridge.loadSettings());
  assert.ok(!loaded.ok && loaded.error && 'settings' in loaded);
  const refused = await start.evaluate(() => PageBridge.saveSettings({ audio: { masterDb: -6 } }));
  assert.equal(refused.ok, false);
  assert.equal(readFileSync(file, 'utf8'), half);

  const saved = await start.evaluate((all) => PageBridge.saveSettings(all), {
    ...DEFAULT_SETTINGS,
    recovery: { autoRecovery: true, intervalMinutes: 7 },
  });
  assert.ok(saved.ok, JSON.stringify(saved));
  assert.equal(JSON.parse(readFileSync(file, 'utf8')).recovery.intervalMinutes, 7);
  assert.equal(readFileSync(path.join(userData, 'settings.unreadable.json'), 'utf8'), half);
});

test('with half a settings file, devices reach a show by its own profile, and the file stays', async (t) => {
  const userData = temporaryFolder();
  const file = path.join(userData, 'settings.json');
  writeFileSync(file, '{"recovery": {"interv');
  const [inputPort = 0] = await freePorts(1);
  const desk = await openOscPeer();
  t.after(desk.end);
  const profile = { id: 'net', localIp: '127.0.0.1', osc: { inputPort } };
  const [app, page] = await startWithShow(
    {
      cues: [{ number: '1', type: 'Hold', duration: '10:00' }],
      projectSettings: { network: { profiles: [profile] } },
    },
    { userData },
  );
  t.after(app.close);
  await until('the cue', async () => {
    desk.send(inputPort, '/tavolen/go_cue/1');
    return (await page.locator('.running-cue-card').count()) === 1;
  });
  assert.equal(readFileSync(file, 'utf8'), '{"recovery": {"interv');
});
