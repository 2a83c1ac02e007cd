/*
 * Checks that stored lists of audio, video, network and MIDI profiles come out usable whatever
 * they hold. Most tests pass loose objects to a list sanitizer and compare a few fields of the
 * result: ids and the default first, then list length, then the values of each kind of profile.
 * The id rules come from `withOneDefault` and `takeId`, so a change to either shows here as other
 * suffixes. The tests share no state and can run in any order.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { sanitizeProfiles } from './audio-profiles';
import { sanitizeMidiProfiles } from './midi-profiles';
import { sanitizeNetworkProfiles } from './network-profiles';
import { MOST_PROFILES } from './profile-list';
import { sanitizeVideoOutputs } from './video-profiles';

test('one profile is the default, and each can be reached by an id of its own', () => {
  // In the last case the second entry is the default and takes 'default-output', which is reserved
  // before any id is given out. The first entry asks for that id and gets its position added,
  // 'default-output-1'; the second 'c' stands fourth and becomes 'c-4'. Where no entry is marked,
  // the first is the default, and where two are, the earlier one.
  const cases: [list: unknown, ids: string[]][] = [
    [[], ['default-output']],
    ['none', ['default-output']],
    [
      [
        { id: 'a', isDefault: false },
        { id: 'b', isDefault: true },
      ],
      ['a', 'default-output'],
    ],
    [
      [
        { id: 'a', isDefault: false },
        { id: 'b', isDefault: false },
      ],
      ['default-output', 'b'],
    ],
    [
      [
        { id: 'a', isDefault: true },
        { id: 'b', isDefault: true },
      ],
      ['default-output', 'b'],
    ],
    [
      [{}, {}, { id: '' }],
      ['default-output', 'output-1', 'output-2'],
    ],
    [
      [{ id: 'default-output', isDefault: false }, { isDefault: true }, { id: 'c' }, { id: 'c' }],
      ['default-output-1', 'default-output', 'c', 'c-4'],
    ],
  ];
  for (const [list, ids] of cases) {
    const profiles = sanitizeProfiles(list, 'output');
    assert.deepEqual(
      profiles.map(({ id }) => id),
      ids,
    );
    assert.deepEqual(
      profiles.filter(({ isDefault }) => isDefault).map(({ id }) => id),
      ['default-output'],
    );
    // A cleaned list has to pass unchanged, or ids would gain another suffix each time settings
    // are loaded and cues would lose their profile.
    assert.deepEqual(sanitizeProfiles(profiles, 'output'), profiles);
  }
  assert.equal(sanitizeVideoOutputs([{}, {}])[1]?.id, 'video-output-1');
});

test('of a huge list no more profiles are kept than devices and ports can be opened', () => {
  const huge = Array(21_000).fill({});
  // `sanitizeProfiles` needs to be told the direction, so it is wrapped; the other three take the
  // list alone.
  const kinds = [
    (list: unknown) => sanitizeProfiles(list, 'input'),
    sanitizeVideoOutputs,
    sanitizeNetworkProfiles,
    sanitizeMidiProfiles,
  ];
  for (const sanitize of kinds) assert.equal(sanitize(huge).length, MOST_PROFILES);
});

test('an audio profile has rates, sizes and a state that devices know', () => {
  // Each case names just the fields it is about. 0 channels gives 2, while 300 is cut to the upper
  // bound of 128.
  const cases: [stored: object, cleaned: object][] = [
    [
      { sampleRate: 22050, bufferSize: '512' },
      { sampleRate: 48000, bufferSize: 512 },
    ],
    [{ outputChannels: 0 }, { outputChannels: 2 }],
    [{ outputChannels: 300 }, { outputChannels: 128 }],
    [{ systemDevice: 'Desk (Not Found)' }, { status: 'No Device', deviceAvailable: false }],
    [
      { systemDevice: 'Desk', systemDeviceId: '' },
      { systemDeviceId: '', deviceAvailable: true },
    ],
    [
      { systemDevice: 'Select Device', systemDeviceId: '', status: 'No Device' },
      { status: 'No Device', deviceAvailable: false },
    ],
    [
      { driverType: 'ASIO', clsid: '{1}' },
      { driverType: 'ASIO', clsid: '{1}' },
    ],
  ];
  for (const [stored, cleaned] of cases) {
    const [profile] = sanitizeProfiles([stored], 'output');
    // Laying the expected fields over the profile changes nothing if they already match, so fields
    // the case doesn't name can't fail it.
    assert.deepEqual(profile, { ...profile, ...cleaned });
  }
});

test('devices and displays that were away when they were stored may be there now', () => {
  const away = { status: 'Offline', deviceAvailable: false };
  const [input] = sanitizeProfiles([away], 'input');
  assert.deepEqual([input?.status, input?.deviceAvailable], ['Ready', true]);
  // The later `status` replaces the one from `away`. A video output loses its `deviceAvailable`,
  // which counts as available, whereas the audio input above gets `true`.
  const [output] = sanitizeVideoOutputs([{ ...away, status: 'Display Not Found' }]);
  assert.deepEqual([output?.status, output?.deviceAvailable], ['Ready', undefined]);
});

test('what devices told of themselves counts as missing where it can’t be read', () => {
  const [audio] = sanitizeProfiles(
    [{ label: 5, deviceName: {}, legacyDeviceIds: [null, 'old'], driverIndex: 'x', later: {} }],
    'output',
  );
  const { label, deviceName, legacyDeviceIds, driverIndex, ...kept } = audio ?? {};
  assert.deepEqual([label, deviceName, driverIndex], ['5', undefined, undefined]);
  // The list may hold further ids besides the stored one, so this asks for 'old' alone and not for
  // an exact list.
  assert.deepEqual(legacyDeviceIds?.includes('old'), true);
  // A key the sanitizer doesn't know is carried over, even with an object as its value.
  assert.ok('later' in kept);
  const [video] = sanitizeVideoOutputs([{ displayId: {} }]);
  assert.equal(video?.displayId, undefined);
});

test('zones and masks lie on the output and have the points of their shape', () => {
  // Both coordinates are wrong in their own way: 2 is cut to 1, and the text 'left' becomes 0.
  const point = { x: 2, y: 'left' };
  const [output] = sanitizeVideoOutputs([
    {
      resolution: '1280 × 720',
      zones: [
        { geometryMode: 'mesh3', meshPoints: [point], x: -5, width: 4 },
        { geometryMode: 'vertex', meshPoints: [point, point, point, point], zIndex: 9 },
      ],
      masks: [
        { shape: 'polygon', opacity: 0 },
        { shape: 'cloud', opacity: 150 },
        { opacity: null },
      ],
      layers: [{ type: 'zone', id: 'gone' }, { type: 'mask' }, { type: 'text', id: 'a' }],
    },
  ]);
  assert.equal(output?.resolution, '1280 x 720');
  // `output` needs no `?.` from here on, as the strict `equal` above has narrowed it to a value
  // that exists.
  const [mesh, vertex] = output.zones;
  // One point can't fill a mesh of three rows, so the points are emptied and not padded. x is
  // raised from -5 to 0 and the width from 4 to 16.
  assert.deepEqual([mesh?.meshRows, mesh?.meshPoints, mesh?.x, mesh?.width], [3, [], 0, 16]);
  assert.deepEqual(vertex?.meshPoints, Array(4).fill({ x: 1, y: 0 }));
  assert.ok(vertex && !('zIndex' in vertex));
  // An opacity of 0 is a real choice and stays, while null becomes 100 and 150 is cut to 100.
  assert.deepEqual(
    output.masks.map(({ shape, opacity, closed }) => [shape, opacity, closed]),
    [
      ['polygon', 0, false],
      ['rectangle', 100, true],
      ['rectangle', 100, true],
    ],
  );
  // The zone layer stays although no stored zone has the id 'gone'. The mask layer without an id
  // and the layer of type 'text' are dropped.
  assert.deepEqual(output.layers, [{ type: 'zone', id: 'gone' }]);
});

test('network profiles have ids and ports of their own', () => {
  const profiles = sanitizeNetworkProfiles([
    {
      id: 'a',
      name: ' ',
      osc: { send: 1 },
      allowedDevices: { manualAllowList: [' 10.0.0.5 ', ''] },
    },
    { id: 'a', osc: { inputPort: 99999 } },
    {},
    { profileId: 'desk' },
  ]);
  // Missing ports count up with the place in the list: the third profile gets 8002 and 8082. The
  // port 99999 is cut to 65535, and `profileId` serves as the id where `id` is missing.
  assert.deepEqual(
    profiles.map(({ id, name, osc, remoteAccess }) => [id, name, osc.inputPort, remoteAccess.port]),
    [
      ['a', 'Main Network', 8000, 8080],
      ['a-2', 'Network 2', 65535, 8081],
      ['network-3', 'Network 3', 8002, 8082],
      ['desk', 'Network 4', 8003, 8083],
    ],
  );
  // The stored 1 doesn't count as on here. This line also narrows `profiles[0]` for the next one.
  assert.equal(profiles[0]?.osc.send, false);
  assert.deepEqual(profiles[0].allowedDevices.manualAllowList, ['10.0.0.5']);
});

test('each MIDI profile can be reached by an id of its own', () => {
  // The entry without an id ends up as 'midi-2-2' and the repeated one as 'midi-2-3', each with
  // its own position at the end.
  const profiles = sanitizeMidiProfiles([{ id: 'midi-2' }, {}, { id: 'midi-2' }]);
  assert.deepEqual(
    profiles.map(({ id }) => id),
    ['midi-2', 'midi-2-2', 'midi-2-3'],
  );
});
