import assert from 'node:assert/strict';
import { test } from 'node:test';
import { defaultSettings } from '../../../morvane-core/settings/defaults';
import type { Services } from '../../services';
import { createConfirmations } from './confirmations';

test('a Stop All that nobody has to confirm waits for no other question', () => {
  const document = defaultSettings();
  document.confirmations.stopAllRunningCues = false;
  const services = {
    settings: { document },
    show: { file: { saved: true } },
    playback: { activeCues: () => [] },
  } as unknown as Services;
  const confirm = createConfirmations(services, () => new Promise(() => {}));
  confirm({ action: 'deleteCue', isGroup: false, name: 'Rain' });
  assert.equal(confirm({ action: 'stopAll', runningCount: 1 }), true);
});
