import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate } from 'node:timers/promises';
import { defaultSettings } from '../../../morvane-core/settings/defaults';
import type { Services } from '../../services';
import { createConfirmations } from './confirmations';

test('a Stop All that nobody has to confirm waits for no other question, and none for the offer of a recovery', async () => {
  const document = defaultSettings();
  document.confirmations.stopAllRunningCues = false;
  const services = {
    settings: { document },
    show: { file: { saved: true } },
    playback: { activeCues: () => [] },
  } as unknown as Services;
  const opened: string[] = [];
  const confirm = createConfirmations(services, ({ title }) => {
    opened.push(title);
    return new Promise(() => {});
  });
  confirm({ action: 'openRecovery', projectName: 'Gala' });
  await setImmediate();
  confirm({ action: 'deleteCue', isGroup: false, name: 'Rain' });
  assert.equal(confirm({ action: 'stopAll', runningCount: 1 }), true);
  await setImmediate();
  assert.deepEqual(opened, ['Recovered Project Found', 'Delete Cue']);
});
