import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createAudioPlaybackAuthority } from './audio-playback-authority';

const date = () => new Date(0);

test('a cue plays natively when it is an MP3 on the shared engine', () => {
  const cases: [cue: object, decision: string, engine: string][] = [
    [{ type: 'Audio', file: 'a.mp3' }, 'standard-audible', 'standard'],
    [{ selectedAudioEngine: ' Native-ASIO ', type: 'Audio' }, 'asio-probe-only-silent', 'asio'],
    [
      { selectedAudioEngine: 'native-wasapi', type: ' audio', file: 'a.MP3?x=1.wav' },
      'native-audible',
      'wasapi-shared',
    ],
    [{ type: 'Audio', name: 'Storm.mp3' }, 'native-audible', 'wasapi-shared'],
    [{ type: 'Audio', file: 'a.wav' }, 'standard-audible', 'wasapi-shared'],
    [{ type: 'Video', file: 'a.mp3' }, 'standard-audible', 'wasapi-shared'],
    [{ audioEngine: 'other', type: 'Audio', file: 'a.mp3' }, 'standard-audible', 'standard'],
  ];
  const authority = createAudioPlaybackAuthority({ date });
  for (const [cue, decision, engine] of cases) {
    const decided = authority.decidePlayback({ ...cue });
    assert.deepEqual([decided.decision, decided.engine], [decision, engine], JSON.stringify(cue));
    assert.equal(authority.getState().selectedEngine, engine);
  }
});

test('a failure stays until the engine is ready again, and each change is logged', () => {
  const events: unknown[] = [];
  const authority = createAudioPlaybackAuthority({
    date,
    watchdog: ({ event, lastError, cueId }) => events.push([event, lastError, cueId]),
  });
  authority.markNativeFailure('No device', { cueId: 'c1' });
  authority.setNativeReady(false);
  authority.setNativeReady(false, { error: '', reason: 'Unplugged' });
  assert.equal(authority.getState().fallbackActive, true);
  authority.setNativeReady(true);
  assert.equal(authority.markNativeFailure(null).lastError, 'Native WASAPI failed');
  assert.deepEqual(events, [
    ['native-fallback', 'No device', 'c1'],
    ['native-not-ready', 'No device', undefined],
    ['native-not-ready', 'Unplugged', undefined],
    ['native-ready', '', undefined],
    ['native-fallback', 'Native WASAPI failed', undefined],
  ]);
});
