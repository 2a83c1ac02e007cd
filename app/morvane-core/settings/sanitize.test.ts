/*
 * Checks the cleaning of a whole settings document, the reading of network addresses and ports,
 * and the step from version 1 to 2. The large table puts one value at a path into an otherwise
 * empty document, sanitizes it and reads the same path back. The migration is tested apart from
 * `sanitize`, by calling `migrate` directly.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AnyRecord } from '../../bridge/request';
import { DEFAULT_SETTINGS, defaultSettings } from './defaults';
import { migrate } from './migrate';
import { sanitizeNetworkProfiles } from './network-profiles';
import { sanitize } from './sanitize';
import { recordOf } from './stored-values';

/** A document that holds just this value: `at('a.b', 1)` is `{ a: { b: 1 } }`. */
function only(path: string, value: unknown): unknown {
  // Goes from the last key to the first, since the innermost object has to exist before another
  // can be wrapped around it.
  return path.split('.').reduceRight((inner, key) => ({ [key]: inner }), value);
}

function read(settings: unknown, path: string): unknown {
  // `recordOf` turns a missing step into an empty object, so a path that was dropped reads as
  // undefined and doesn't throw. The cases that expect undefined rely on this.
  return path.split('.').reduce((inner, key) => recordOf(inner)[key], settings);
}

test('what the operator could not have set becomes what he could', () => {
  // Zero is read in two ways: an interval of 0 means nothing was chosen and gives 5, while -3 is
  // raised to 1; a `stopFade` of 0 is a valid time and stays.
  const cases: [path: string, given: unknown, stored: unknown][] = [
    ['recovery.intervalMinutes', 0, 5],
    ['recovery.intervalMinutes', 90, 60],
    ['recovery.intervalMinutes', -3, 1],
    ['recovery.intervalMinutes', '15', 15],
    ['performance.cache.maxCacheSizeMb', 64, 128],
    ['performance.cache.maxCacheSizeMb', 'much', 1024],
    ['cueDefaults.fade.stopFade', 0, 0],
    ['cueDefaults.fade.stopFade', '', 0.5],
    ['cueDefaults.fade.stopFade', 5000, 3600],
    ['cueDefaults.routing.audioOutput', '', 'default'],
    ['interface.language', 'ar', 'ar'],
    ['interface.language', 'de', 'en'],
    ['interface.theme', 'light', 'dark'],
    ['project.recentProjects', 'show.tavl', []],
    ['playback.preloadNextCue', 0, false],
    ['playback.preview', true, undefined],
    ['shortcuts.keyboard.go', '', ''],
    ['shortcuts.keyboard.go', null, 'Space'],
    ['shortcuts.keyboard.go', 'shift+ctrl+g', 'Ctrl+Shift+G'],
    ['shortcuts.keyboard.go', 'Ctrl+', 'Space'],
    [
      'shortcuts.midi.go',
      'ch 1 note 60',
      { deviceId: '', deviceName: '', type: 'note', channel: 1, number: 60 },
    ],
    ['control.timecode.frameRate', 25, '25'],
    ['control.timecode.source', 'mtc', 'Internal'],
    ['control.externalTriggers.armedOnly', true, false],
    ['audio.engine', 'asio', 'asio'],
    ['audio.engine', 'other', 'wasapi-shared'],
    ['audio.masterDb', -6, -6],
    ['audio.masterDb', null, undefined],
    ['video.testPattern.enabled', true, false],
    ['video.testPattern.pattern', 'Morvane Color Bars', 'Tavolen Color Bars'],
    ['video.testPattern.pattern', 'Cats', 'Tavolen Grid'],
    // Keys that nobody knows live in sections, and not where those are made of groups.
    ['interface.future', 1, 1],
    ['control.osc.future', 1, 1],
    ['control.future', 1, undefined],
    ['future', 1, undefined],
  ];
  for (const [path, given, stored] of cases) {
    // Names the row in a failure, which the shared assertions below could not tell otherwise.
    const label = `${path} ${given}`;
    const settings = sanitize(only(path, given));
    assert.deepEqual(read(settings, path), stored, label);
    // The second run must change nothing, as settings are cleaned again after they were stored.
    assert.deepEqual(sanitize(settings), settings, label);
  }
});

test('what is copied or typed beside an address is no part of it', () => {
  // `trim` alone would not do: it removes the no-break space but leaves the zero-width one. One
  // entry can hold several addresses, parted by a comma, a semicolon or an Arabic comma, and
  // Arabic and Persian digits become ASCII ones. So four entries, one of them blank, give six
  // addresses.
  const [profile] = sanitizeNetworkProfiles([
    {
      localIp: ' 10.0.0.2',
      osc: { outputHost: 'desk.local\u00a0\n' },
      allowedDevices: {
        manualAllowList: ['\u200b10.0.0.7\t', ' ', '::1, 10.0.0.8;10.0.0.9 ', '١٠.٠.٠.٥، ۱۰.۰.۰.۶'],
      },
    },
  ]);
  assert.deepEqual(
    [profile?.localIp, profile?.osc.outputHost, profile?.allowedDevices.manualAllowList],
    ['10.0.0.2', 'desk.local', ['10.0.0.7', '::1', '10.0.0.8', '10.0.0.9', '10.0.0.5', '10.0.0.6']],
  );
});

test('a port is whole: the system would cut off the rest of it unseen', () => {
  // The fraction is cut off, yet 0.5 gives 1 and not 0, which is no port to send to.
  const [profile] = sanitizeNetworkProfiles([{ osc: { inputPort: 8000.5, outputPort: 0.5 } }]);
  assert.deepEqual([profile?.osc.inputPort, profile?.osc.outputPort], [8000, 1]);
});

test('a file of any content gives the defaults, and both sets of them are stored as they are', () => {
  for (const stored of [null, 5, [], { audio: 'loud', control: null, network: [] }]) {
    // Compares with the sanitized defaults and not the raw ones, so it still holds if cleaning
    // adds to them.
    assert.deepEqual(sanitize(stored), sanitize(defaultSettings()));
  }
  // The constant set goes through as well: its MIDI profiles must come out just as they went in.
  const { control, audio } = sanitize(DEFAULT_SETTINGS);
  assert.deepEqual(control.midi.profiles, DEFAULT_SETTINGS.control.midi.profiles);
  assert.equal(audio.engine, 'wasapi-shared');
});

test('control that was off from the beginning goes on with version 2', () => {
  const off = {
    osc: { enabled: false, send: false, port: 1 },
    midi: { enabled: false },
    timecode: { enabled: false, source: 'LTC' },
  };
  const on = {
    osc: { enabled: true, receive: true, send: false, port: 1 },
    midi: { enabled: true },
    timecode: { enabled: true, source: 'Internal', frameRate: '30' },
  };
  // A missing version counts as 1. The last two cases differ slightly from the untouched old
  // defaults, by a `receive` that was stored or a missing MIDI switch, so they count as somebody's
  // choice and stay.
  const cases: [stored: AnyRecord, control: unknown][] = [
    [{ schemaVersion: 1, control: off }, on],
    [{ control: off }, on],
    [{ schemaVersion: 2, control: off }, off],
    [{ control: { ...off, osc: { ...off.osc, receive: false } } }, undefined],
    [{ control: { ...off, midi: {} } }, undefined],
  ];
  for (const [stored, control] of cases) {
    // An undefined expectation stands for "unchanged" and is replaced by what was stored.
    assert.deepEqual(migrate(stored).control, control ?? stored.control);
  }
});
