import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { PlaybackFormatProfile } from '../../bridge/requests/audio-devices';
import { createPlaybackFormatProfile } from './audio-format-profile';

test('the format of the selected output is read wherever its device tells it', () => {
  const unknown = { source: 'native-inspector', sampleRate: 48000, bitDepth: 16 } as const;
  const cases: [device: object | null, expected: Partial<PlaybackFormatProfile>][] = [
    [null, { source: 'fallback', deviceId: 'default', fallbackReason: undefined }],
    [{}, { ...unknown, nativeChannelCount: 2, deviceId: 'default', formatTag: 'pcm' }],
    [
      {
        id: 'desk',
        recommendedBackend: 'ASIO',
        mixFormat: {
          nSamplesPerSec: 44100,
          wBitsPerSample: 32,
          nChannels: 8,
          formatTag: 'WAVE_IEEE',
        },
      },
      {
        sampleRate: 44100,
        bitDepth: 32,
        channelCount: 2,
        nativeChannelCount: 8,
        formatTag: 'float',
        recommendation: 'asio',
        deviceId: 'desk',
      },
    ],
    [{ formatTag: 3 }, { formatTag: 'float', recommendation: 'wasapi-shared' }],
    [{ formatType: '', formatTag: 0, raw: { formatName: 'DSD' } }, { formatTag: 'dsd' }],
  ];
  for (const [selectedDevice, expected] of cases) {
    const profile = createPlaybackFormatProfile(selectedDevice);
    assert.deepEqual({ ...profile, ...expected }, { ...expected, ...profile }, profile.message);
  }
});
