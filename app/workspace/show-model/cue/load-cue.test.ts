import assert from 'node:assert/strict';
import { test } from 'node:test';
import { defaultMidiProfile, defaultSettings } from '../../../morvane-core/settings/defaults';
import type { AudioProfile } from '../../../morvane-core/settings/profiles';
import { extractCuesFromShowObject } from '../../../morvane-core/shows/show-document';
import { loadCues } from './load-cue';
import { createCue } from './new-cue';
import { storedCuesParts } from './stored-cue';

const [defaultOutput] = defaultSettings().audio.outputProfiles as [AudioProfile];
const stage: AudioProfile = {
  ...defaultOutput,
  id: 'stage',
  name: 'Stage',
  systemDevice: 'Rack',
  systemDeviceId: 'rack-1',
  isDefault: false,
};
const profiles = { audioOutputs: [defaultOutput, stage], midi: [defaultMidiProfile()] };

test('cues of older versions get the form of today', () => {
  const cases: [stored: Record<string, unknown>, fields: Record<string, unknown>][] = [
    [
      { type: 'Devamp', devampTarget: 5 },
      { type: 'Release', actionCueId: '5' },
    ],
    [{ type: 'Release', devampTarget: 'None' }, { actionCueId: '' }],
    [{ type: 'Network' }, { type: 'OSC', duration: '00:00', oscProfileId: '', oscMessage: '' }],
    [
      { type: 'Hold', oscProfileId: 7, oscMessage: 5 },
      { oscProfileId: '7', oscMessage: '5' },
    ],
    [{ type: ' fade ' }, { type: 'Fade', fadeGainTime: 3, fadeGainDb: -100 }],
    [
      { type: 'Fade', fadeGainTime: -1, fadeGainDb: 20 },
      { fadeGainTime: 0, fadeGainDb: 10 },
    ],
    [
      { type: 'MIDI', midiVelocity: 0, midiChannel: 17, midiNote: 'C' },
      { midiVelocity: 1, midiChannel: 16, midiNote: 60, midiMessage: 'noteOn' },
    ],
    [{ type: 'Timecode', timecodeMixerOutput: 1000 }, { timecodeMixerOutput: 999 }],
    // The single device of older settings had no id.
    [{ type: 'MIDI', midiProfileId: 'midi-profile-1' }, { midiProfileId: 'default-midi' }],
    [
      { type: 'Hold', startRules: { midiProfileId: 'midi-profile-1' } },
      { startRules: { midiProfileId: 'default-midi' } },
    ],
    [
      { type: 'Timecode', timecodeTime: '00:10:00:00' },
      {
        timecodeRangeFrom: '00:10:00:00',
        timecodeRangeTo: '01:10:00:00',
        timecodeTime: undefined,
      },
    ],
    [{ type: 'Group', playlistMode: 'Yes' }, { groupPlaybackMode: 'Playlist' }],
    [
      { type: 'Group', groupLoopMode: 'Infinite', groupLoopCount: 4 },
      { groupLoopEnabled: true, groupLoopCount: 0, groupLoopMode: 'Infinite' },
    ],
    [
      { type: 'Group', groupLoopEnabled: 'On', groupLoopCount: 3 },
      { groupLoopEnabled: true, groupLoopCount: 3, groupLoopMode: 'Count' },
    ],
    [{ type: 'Audio', audioOutput: 'rack-1' }, { audioOutput: 'stage' }],
    [{ type: 'Audio', routing: { outputDeviceId: 'attic' } }, { audioOutput: 'attic' }],
    [
      { type: 'Video', routingOutput: 'Hall', routing: { videoOutput: 'Side' } },
      { videoOutput: 'Hall' },
    ],
    [{ type: 'Video', routing: { videoOutput: 'Side' } }, { videoOutput: 'Side' }],
    [{ type: 'Video' }, { videoOutput: 'auto' }],
    [
      { type: 'Section', duration: '00:05' },
      { name: 'SECTION', duration: undefined },
    ],
    // What can't be read counts as missing, and what isn't known is kept.
    [
      { type: 'Hold', id: 7, number: 12, name: {}, armed: 'x', preWait: [], level: 'x' },
      { id: '7', number: '12', name: '', armed: true, preWait: undefined, level: undefined },
    ],
    [
      { type: 'Hold', startRules: { oscAddress: {}, duckTime: '2', later: 1 } },
      { startRules: { duckTime: 2, later: 1 } },
    ],
    [
      { type: 'Audio', mixerSourceDb: '-∞', mixerGroupDb: '−6 dB', groupMixerDb: 'loud' },
      { mixerSourceDb: -100, mixerGroupDb: -6, groupMixerDb: undefined },
    ],
    [
      {
        type: 'Video',
        mvmedia: { later: 1, durationSeconds: '2', video: { present: true, codec: 5 }, audio: 'x' },
      },
      { mvmedia: { later: 1, durationSeconds: 2, video: { present: true, codec: '5' } } },
    ],
    [
      { type: 'Audio', mvmedia: { video: 7, audio: true, sourceIdentity: { sizeBytes: 1 } } },
      { mvmedia: { audio: true } },
    ],
    [
      { type: 'Audio', mixerOutputRouting: [null, { output: '2', left: 1, name: {} }] },
      { mixerOutputRouting: [{ output: 2, left: '1' }] },
    ],
    [
      { type: 'Audio', cueEditorGainEnvelope: { keyframes: [{ id: 'a', percent: 110, by: 'x' }] } },
      {
        cueEditorGainEnvelope: {
          keyframes: [{ id: 'a', percent: 110, gainDb: 0, interpolation: 'linear', by: 'x' }],
        },
      },
    ],
    [{ type: 'Audio', startRules: { audioAction: 'x' } }, { startRules: {} }],
    [
      { type: 'Laser', power: 9, _duckAudioGain: 0.3, fileObjectUrl: 'blob:1' },
      { type: 'Laser', power: 9, _duckAudioGain: undefined, fileObjectUrl: undefined },
    ],
  ];
  for (const [stored, fields] of cases) {
    const [cue] = loadCues([stored], profiles).cues;
    const found = Object.fromEntries(
      Object.keys(fields).map((field) => [field, Reflect.get(cue ?? {}, field)]),
    );
    assert.deepEqual(found, fields, JSON.stringify(stored));
  }
});

test('a list loads whatever it holds, and each cue can be found', () => {
  const { cues, leftOut } = loadCues([{ id: 'a' }, null, 'cue', { id: 'a' }, {}], profiles);
  assert.equal(leftOut, 2);
  assert.equal(cues[0]?.id, 'a');
  assert.equal(new Set(cues.map(({ id }) => id)).size, 3);
  assert.deepEqual(loadCues('nothing', profiles), { cues: [], leftOut: 0 });

  const stored = [{ id: 'a' }];
  for (const document of [stored, { cues: stored }, { cues: 1, data: { cues: stored } }]) {
    assert.equal(extractCuesFromShowObject(document), stored);
  }
  assert.equal(extractCuesFromShowObject(null), null);
});

test('what is stored loads as it was, and names the row of each group', () => {
  const settings = defaultSettings();
  settings.playback.defaultGroupMode = 'random';
  const group = createCue({ type: 'Group', number: '1', name: 'Act' }, settings);
  const child = createCue(
    {
      type: 'Video',
      number: '2',
      name: 'Rain',
      parentId: group.id,
      level: 1,
      fileObjectUrl: 'blob:1',
    },
    settings,
  );
  assert.deepEqual([group.groupPlaybackMode, group.playlistMode], ['Random', 'No']);
  assert.deepEqual(child.startRules?.oscAddress, '/Tavolen/2/Play');

  const text = storedCuesParts([group, child], 2).join('');
  const stored = JSON.parse(text);
  assert.ok(!text.includes('blob:'));
  assert.deepEqual([stored[1].parentNumber, stored[1].parentIndex], ['1', 0]);
  const again = storedCuesParts(loadCues(stored, profiles).cues, 2).join('');
  assert.equal(again.length, text.length);
});
