import assert from 'node:assert/strict';
import { test } from 'node:test';
import { DEFAULT_SETTINGS } from '../settings/defaults';
import {
  extractProjectSettingsFromShowObject,
  type ProjectSettings,
  readProjectSettings,
} from './project-profiles';

test('a show without devices gets those of a fresh installation', () => {
  const { audio, video, network, control } = DEFAULT_SETTINGS;
  for (const document of [{}, { projectSettings: 3 }, [], null]) {
    const settings = readProjectSettings(extractProjectSettingsFromShowObject(document));
    assert.equal(settings.audio.engine, audio.engine);
    assert.equal(settings.audio.masterDb, 0);
    assert.deepEqual(settings.network, network);
    assert.deepEqual(settings.control.midi, control.midi);
    assert.equal(settings.video.outputProfiles[0]?.zones.length, 1);
    assert.deepEqual(settings.video.outputProfiles[0]?.id, video.outputProfiles[0]?.id);
  }
});

test('devices are read from any version, and what is none is left out', () => {
  const cases: [stored: object, read: (settings: ProjectSettings) => unknown, expected: unknown][] =
    [
      [{ audio: { masterDb: 8 } }, ({ audio }) => audio.masterDb, 6],
      [{ audio: { masterDb: '-∞' } }, ({ audio }) => audio.masterDb, -60],
      [
        { audio: { outputProfiles: [null, 'x', { name: 'Foyer' }] } },
        ({ audio }) => audio.outputProfiles.map(({ id, name }) => [id, name]),
        [['default-output', 'Foyer']],
      ],
      [
        { control: { midi: { input: 'Keys', output: 'None' } } },
        ({ control: { midi } }) => [
          midi.activeProfileId,
          midi.profiles[0]?.inputId,
          midi.profiles[0]?.outputId,
        ],
        ['default-midi', 'Keys', ''],
      ],
      [
        { control: { midi: { activeProfileId: 'gone', profiles: [{ id: 'a' }, { id: 'b' }] } } },
        ({ control }) => control.midi.activeProfileId,
        'a',
      ],
      [
        { video: { outputProfiles: [{ resolution: '1280 x 720' }, { zones: [{ x: 10 }] }] } },
        ({ video }) => video.outputProfiles.map(({ zones: [zone] }) => [zone?.x, zone?.width]),
        [
          [0, 1280],
          [10, 1920],
        ],
      ],
    ];
  for (const [stored, read, expected] of cases) {
    const place = { project: { settings: stored } };
    const settings = readProjectSettings(extractProjectSettingsFromShowObject(place));
    assert.deepEqual(read(settings), expected, JSON.stringify(stored));
    // What a show brings is what it takes back.
    assert.deepEqual(readProjectSettings(settings), settings);
  }
});
