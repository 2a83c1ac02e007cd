import assert from 'node:assert/strict';
import { mock, test } from 'node:test';
import { setImmediate } from 'node:timers/promises';
import { createResourceRelease } from './shutdown';

test('resources are released once and in order, whatever fails on the way', async (t) => {
  const said: unknown[] = [];
  for (const method of ['log', 'warn'] as const) {
    mock.method(console, method, (text: unknown) => said.push(text));
  }
  t.after(() => mock.restoreAll());

  const release = createResourceRelease({
    stopNativeAudioCatalogNotifications: () => said.push('catalog'),
    disableSleepProtection: () => said.push('sleep'),
    closeAllMidiOutputs: () => said.push('MIDI outputs'),
    closeVideoTestPatternWindows: () => said.push('patterns'),
    releaseNativePlaybackProject: () => said.push('project'),
    closeNativePlayback: () => said.push('playback'),
    closeVideoOutputWindows: async () => {
      await setImmediate();
      said.push('outputs');
      throw new Error('The window is gone.');
    },
    closeAllMidiInputs() {
      throw new Error('No driver.');
    },
  });
  await Promise.all([release('before-quit'), release('SIGTERM')]);
  assert.deepEqual(said, [
    '[shutdown] releasing Tavolen resources: before-quit',
    'catalog',
    'sleep',
    '[shutdown] MIDI input cleanup failed',
    'MIDI outputs',
    'patterns',
    'outputs',
    '[shutdown] video output cleanup failed',
    'project',
    'playback',
  ]);
});
