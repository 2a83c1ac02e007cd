import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { NativeAudioCatalog } from '../../../bridge/requests/audio-devices';
import type { AudioProfile } from '../../../morvane-core/settings/profiles';
import type { Cue } from '../../show-model';
import { getCueAudioRoutingHealth } from './route-check';

function profile(id: string, systemDevice: string, more: Partial<AudioProfile> = {}): AudioProfile {
  const systemDeviceId = more.isDefault ? 'default' : `{0.0.0.00000000}.{${systemDevice}}`;
  return { id, name: id, systemDevice, systemDeviceId, ...more } as AudioProfile;
}

const profiles = {
  outputProfiles: [
    profile('standard', 'Default Audio Device', { isDefault: true }),
    profile('pa', 'Interface'),
    profile('foldback', 'Unplugged'),
    profile('desk', 'Desk', { driverType: 'ASIO' }),
  ],
  inputProfiles: [
    profile('own', 'Default Audio Device', { isDefault: true }),
    profile('line', 'Interface'),
  ],
};
const movedTo = (toProfileId: string) => ({ persisted: true, fromProfileId: 'gone', toProfileId });
const live = {
  wasapi: {
    playbackDevices: [{ id: '{0.0.0.00000000}.{moved}', name: 'Speakers (Interface)' }],
    recordingDevices: [],
  },
  asioDrivers: [{ name: 'Desk' }],
} as unknown as NativeAudioCatalog;

test('a cue whose device is gone is told, and nothing before the devices are known', () => {
  const cases: [fields: Partial<Cue>, now: string, early: string][] = [
    [{}, '', ''],
    [{ audioOutput: 'standard' }, '', ''],
    [{ audioOutput: 'pa' }, '', ''],
    [{ audioOutput: 'desk' }, '', ''],
    [{ audioOutput: 'foldback' }, 'Assigned audio output is offline', ''],
    [{ audioOutput: 'sold' }, 'Audio output profile not found', 'Audio output profile not found'],
    [
      { audioOutput: 'foldback', routingInputDeviceId: 'line' },
      'Assigned audio output is offline / Input device unavailable',
      '',
    ],
    [
      { audioOutput: 'pa', routing: { outputProfileFallback: movedTo('pa') } },
      'Output routing changed to pa',
      'Output routing changed to pa',
    ],
    [{ audioOutput: 'desk', routing: { outputProfileFallback: movedTo('pa') } }, '', ''],
    [
      { routingInputDeviceId: 'own' },
      'Input routing changed to Default',
      'Input routing changed to Default',
    ],
    [{ type: 'Video', audioOutput: 'sold' }, '', ''],
  ];
  for (const [fields, now, early] of cases) {
    const cue = { type: 'Audio', ...fields } as Cue;
    assert.equal(getCueAudioRoutingHealth(cue, profiles, live), now, JSON.stringify(fields));
    assert.equal(getCueAudioRoutingHealth(cue, profiles, null), early, JSON.stringify(fields));
  }
});
