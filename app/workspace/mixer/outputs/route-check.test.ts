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
  engine: 'wasapi-shared' as const,
  outputProfiles: [
    profile('standard', 'Default Audio Device', { isDefault: true }),
    profile('pa', 'Interface'),
    profile('foldback', 'Unplugged'),
    profile('desk', 'Desk', { driverType: 'ASIO' }),
    profile('left', 'Speakers (Twin)'),
    profile('right', 'Speakers (2- Twin)'),
  ],
  inputProfiles: [
    profile('own', 'Default Audio Device', { isDefault: true }),
    profile('line', 'Interface'),
  ],
};
const movedTo = (toProfileId: string) => ({ persisted: true, fromProfileId: 'gone', toProfileId });
const live = {
  wasapi: {
    playbackDevices: [
      { id: '{0.0.0.00000000}.{moved}', name: 'Speakers (Interface)', channelCount: 4 },
      { id: 'own', name: 'Own', channelCount: 2 },
      { id: 'either', name: 'Speakers (3- Twin)', channelCount: 2 },
    ],
    defaultPlayback: { id: 'own' },
    recordingDevices: [],
  },
  asioDrivers: [{ name: 'Desk' }],
} as unknown as NativeAudioCatalog;

const toOutput = (output: number) => ({
  mixerOutputRouting: [{ output, name: '', leftSource: '1', rightSource: '0', gainDb: 0 }],
});

test('a cue whose device or output is gone is told, and nothing before the devices are known', () => {
  const cases: [fields: Partial<Cue>, now: string, early: string][] = [
    [{}, '', ''],
    [{ audioOutput: 'standard' }, '', ''],
    [{ audioOutput: 'pa' }, '', ''],
    [{ audioOutput: 'desk' }, '', ''],
    [{ audioOutput: 'foldback' }, 'Assigned audio output is offline', ''],
    [{ audioOutput: 'left' }, 'Assigned audio output is offline', ''],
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
    [{ type: 'Video', audioOutput: 'foldback' }, 'Assigned audio output is offline', ''],
    [{ type: 'Group', audioOutput: 'sold' }, '', ''],
    [{ audioOutput: 'pa', ...toOutput(4) }, '', ''],
    [{ audioOutput: 'pa', ...toOutput(7) }, `Output 7 doesn't exist, since "pa" has 4.`, ''],
    [{ type: 'Video', ...toOutput(3) }, `Output 3 doesn't exist, since "standard" has 2.`, ''],
    [
      { type: 'Timecode', timecodeSource: 'ltc', timecodeMixerOutput: 3 },
      `Output 3 doesn't exist, since "standard" has 2.`,
      '',
    ],
    [{ type: 'Timecode', timecodeMixerOutput: 3 }, '', ''],
  ];
  for (const [fields, now, early] of cases) {
    const cue = { type: 'Audio', ...fields } as Cue;
    assert.equal(getCueAudioRoutingHealth(cue, profiles, live), now, JSON.stringify(fields));
    assert.equal(getCueAudioRoutingHealth(cue, profiles, null), early, JSON.stringify(fields));
  }
});

test('a cue without an output of its own is told when the default device is gone', () => {
  const cases: [fields: Partial<AudioProfile>, now: string][] = [
    [{ systemDeviceId: 'default' }, ''],
    [{ systemDeviceId: '' }, ''],
    [{ systemDeviceId: 'own' }, ''],
    [{ systemDeviceId: 'gone' }, 'Assigned audio output is offline'],
    [{ systemDeviceId: '', driverType: 'ASIO' }, 'Assigned audio output is offline'],
  ];
  for (const [fields, now] of cases) {
    const usual = { ...profile('usual', 'Unplugged', { isDefault: true }), ...fields };
    const audio = { ...profiles, outputProfiles: [usual] };
    const issue = getCueAudioRoutingHealth({ type: 'Audio' } as Cue, audio, live);
    assert.equal(issue, now, JSON.stringify(fields));
  }
});
