import assert from 'node:assert/strict';
import { test } from 'node:test';
import { defaultAudioProfile, defaultSettings } from '../../../morvane-core/settings/defaults';
import { createCue } from './new-cue';

test('a new cue has the usual output only where the open show has it, too', () => {
  const settings = defaultSettings();
  const stage = { ...defaultAudioProfile('output'), id: 'stage', isDefault: false };
  settings.audio.outputProfiles.push(stage);
  for (const [usual, output] of [
    ['stage', 'stage'],
    ['output-of-another-show', 'default'],
  ] as const) {
    settings.cueDefaults.routing.audioOutput = usual;
    const cue = createCue({ type: 'Audio', number: '1', name: 'Rain' }, settings);
    assert.deepEqual([cue.audioOutput, cue.routing?.outputDeviceId], [output, output]);
  }
});
