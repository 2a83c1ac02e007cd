import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { PageLoad } from '../../bridge/operations';
import { createPlaybackAuthority } from './playback-authority';

const page: PageLoad = { id: 1, kind: 'workspace' };

test('the selected engine plays every sound file, whatever its format', () => {
  const { handlers } = createPlaybackAuthority(
    () => {},
    () => new Date(0),
  );
  handlers.setAudioAuthoritySelectedEngine(page, ' Native-WASAPI ');
  const cases: [cue: object, useNative: boolean, engine: string][] = [
    [{ type: 'Audio', file: 'a.mp3' }, true, 'wasapi-shared'],
    [{ type: 'Audio', file: 'a.flac' }, true, 'wasapi-shared'],
    [{ type: 'Video', file: 'a.mp4', selectedAudioEngine: 'asio' }, true, 'asio'],
    [{ type: 'Audio', file: 'a.mp3', selectedAudioEngine: 'standard' }, false, 'standard'],
    [{ type: 'Hold' }, false, 'wasapi-shared'],
  ];
  for (const [cue, useNative, engine] of cases) {
    const decided = handlers.decidePlaybackAuthority(page, cue);
    assert.deepEqual([decided.useNative, decided.engine], [useNative, engine]);
    assert.equal(decided.allowStandardAudible, !useNative);
  }
});

test('a failure stands until the engine plays again or another one is selected', () => {
  const events: unknown[] = [];
  const { handlers, getState } = createPlaybackAuthority(
    ({ event, lastError, cueNumber }) => events.push([event, lastError, cueNumber]),
    () => new Date(0),
  );
  const fail = handlers.markNativeWasapiAuthorityFailure;
  const setReady = handlers.setNativeWasapiAuthorityReady;
  fail(page, 'No device', { cueNumber: '7' });
  setReady(page, false, {});
  setReady(page, true, {});
  fail(page, 'Unplugged', {});
  handlers.setAudioAuthoritySelectedEngine(page, 'asio');
  assert.deepEqual(events, [
    ['native-failed', 'No device', '7'],
    ['native-not-ready', 'No device', undefined],
    ['native-ready', '', undefined],
    ['native-failed', 'Unplugged', undefined],
    ['engine-selected', '', undefined],
  ]);
  assert.equal(getState().selectedEngine, 'asio');
});
