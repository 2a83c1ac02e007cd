/*
 * Checks how audio profiles find, lose and regain their devices, with plain objects in place of
 * real hardware and real drivers. Settings are built through `pageDocument`, then changed in place
 * by the binding, probing and reconciling functions, and the outcome is read from the profiles or
 * from the options and states that a device list would show. Switching engines replaces the
 * profile objects, so a reference to a profile holds only until the next switch. The later tests
 * are sequences in which each step builds on the one before.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AudioDevice } from '../../bridge/requests/audio-devices';
import { pageDocument } from '../../morvane-core/settings/page-document';
import type { AudioEngine, AudioProfile } from '../../morvane-core/settings/profiles';
import {
  applyAsioDriverOptionToProfile,
  applyAsioProbeToMatchingProfiles,
  asioDriverOptions,
  asioStatus,
  normalizeAllAudioProfilesForEngine,
} from './asio-binding';
import { professionalAudioDeviceNameFromLabel } from './device-names';
import { deviceOptions, deviceState, type FoundDevices } from './device-options';
import {
  type AudioSettings,
  audioProfileDisplayName,
  formatProfileOutputLatency,
  newProfile,
  type Profile,
} from './profiles';
import { reconcileAudioProfilesWithDevices } from './reconcile';

/**
 * The fields that could name the device better are empty, so its shown name has to come from
 * `name` alone.
 */
const device = (id: string, name: string, isDefault = false) =>
  ({
    id,
    name,
    isDefault,
    deviceName: '',
    endpointName: '',
    endpointType: '',
    professionalName: '',
    channelCount: 2,
    sampleRate: 48000,
  }) as AudioDevice;

const endpoints = (...output: AudioDevice[]): FoundDevices => ({
  kind: 'endpoints',
  output,
  input: [],
});

const audioWith = (...outputProfiles: object[]): AudioSettings =>
  pageDocument({ audio: { outputProfiles } }).audio;

/**
 * The engine has to be set first, because normalizing reads it from `audio` to decide which
 * profiles change sides.
 */
function choose(audio: AudioSettings, engine: AudioEngine): void {
  audio.engine = engine;
  normalizeAllAudioProfilesForEngine(audio);
}

function outputsOf({ engine, outputProfiles }: AudioSettings, found: FoundDevices) {
  const surroundings = { engine, profiles: outputProfiles, found };
  return outputProfiles.map((profile) => {
    const options = deviceOptions('output', profile, surroundings);
    return { labels: options.map(({ label }) => label), state: deviceState(options, profile) };
  });
}

// The absent "Stage box" stays on offer to all three profiles though only `b` has it, the
// communications endpoint is offered to none, and the default device only to the default profile.
test('each endpoint can be chosen, and a profile keeps its device while that is away', () => {
  const audio = audioWith(
    { id: 'default-output', isDefault: true, systemDeviceId: 'default' },
    { id: 'a', systemDeviceId: '1', systemDevice: 'Desk → Speakers' },
    { id: 'b', systemDeviceId: '9', systemDevice: 'Stage box' },
  );
  const found = endpoints(
    device('1', 'Speakers (Desk)', true),
    device('2', 'Headphones (Desk)'),
    device('3', 'Communications - Headset'),
  );
  const [main, speakers, box] = outputsOf(audio, found);
  const present = ['Desk → Speakers', 'Desk → Headphones'];
  assert.deepEqual(main?.labels, [
    'Select Device',
    'Default Audio Device',
    ...present,
    'Stage box',
  ]);
  assert.deepEqual(speakers?.labels, ['Select Device', ...present, 'Stage box']);
  assert.deepEqual(
    [main, speakers, box].map((one) => one?.state),
    ['Ready', 'Ready', 'Offline'],
  );
  assert.equal(outputsOf(audio, { kind: 'unknown' })[0]?.state, 'Scanning');

  // Plugged in anew, a device has another id. One that another profile has is a second of its kind.
  const returned = endpoints(device('1', 'Speakers (Desk)'), device('10', 'Stage box'));
  // The name that the label "Stage box" leads to: no word in it tells the kind, so the kind is
  // "Endpoint".
  const systemDevice = 'Stage box → Endpoint';
  // In the first case both profiles lost the same device, and both move to 10. In the second, 10
  // already belongs to the other profile, so the first keeps 9 and shows as offline.
  const cases: [ids: string[], after: string[]][] = [
    [
      ['9', '9'],
      ['10', '10'],
    ],
    [
      ['9', '10'],
      ['9', '10'],
    ],
  ];
  for (const [ids, after] of cases) {
    const again = audioWith(...ids.map((systemDeviceId) => ({ systemDeviceId, systemDevice })));
    // Differs from the 48000 that the device reports, so a rate overwritten while rebinding would
    // show.
    Object.assign(again.outputProfiles[0] ?? {}, { sampleRate: 96000 });
    reconcileAudioProfilesWithDevices(again, returned);
    assert.deepEqual(
      again.outputProfiles.map(({ systemDeviceId }) => systemDeviceId),
      after,
    );
    assert.equal(again.outputProfiles[0]?.sampleRate, 96000);
    const states = outputsOf(again, returned).map(({ state }) => state);
    assert.deepEqual(states, [after[0] === '9' ? 'Offline' : 'Ready', 'Ready']);
  }
});

// None of the ids exists here, so only names can match. "Desk" alone fits both endpoints, and the
// first of them is expected.
test('an output of an older show finds its device by the name that the system gives it', () => {
  const nativeDeviceName = 'Headphones (Desk)';
  for (const [id, names] of [
    ['2', { systemDevice: nativeDeviceName }],
    ['2', { systemDevice: 'Desk, phones', nativeDeviceName }],
    ['1', { systemDevice: 'Desk' }],
  ] as const) {
    const audio = audioWith({ systemDeviceId: 'of another computer', ...names });
    const found = endpoints(device('1', 'Speakers (Desk)'), device('2', nativeDeviceName));
    reconcileAudioProfilesWithDevices(audio, found);
    assert.equal(audio.outputProfiles[0]?.systemDeviceId, id);
  }
});

test('a device is named by what it is, and a profile by both names', () => {
  const names = {
    'Speakers (Studio(R) Sound)': 'Studio Sound → Speakers',
    'Living room TV': 'Living room TV → Speakers',
    'Mic 2': 'Mic 2 → Microphone',
  };
  for (const [label, name] of Object.entries(names)) {
    assert.equal(professionalAudioDeviceNameFromLabel(label, device('1', label)), name);
  }
  // The 3 is the number used when neither name says anything, as in "Output 3".
  const shown = (name: string, systemDevice: string) =>
    audioProfileDisplayName({ name, systemDevice } as Profile, 'output', 3);
  assert.equal(shown('PA', 'Desk → Speakers'), 'PA - Desk → Speakers');
  assert.equal(shown('PA - Desk', 'Desk'), 'PA - Desk');
  assert.equal(shown(' ', 'Default Audio Device'), 'Output 3');
});

// Without an answer from a driver, 256 frames at 48000 Hz last 5.33 ms. A latency of 0 counts as
// not told, so the probe's 9 is used.
test('the latency is what a driver tells, else how long the buffer lasts', () => {
  const cases: [told: object, text: string][] = [
    [{}, '5.3 ms'],
    [{ outputLatencyMs: 3, asioProbe: { latency: 9 } }, '3.0 ms'],
    [{ outputLatencyMs: 0, asioProbe: { latency: 9 } }, '9.0 ms'],
  ];
  for (const [told, text] of cases) {
    const profile = { sampleRate: 48000, bufferSize: 256, ...told } as Profile;
    assert.equal(formatProfileOutputLatency(profile), text);
  }
});

test('what a driver answers holds for the profiles that have it, and for no others', () => {
  const audio = audioWith({ id: 'a' }, { id: 'b', systemDeviceId: '1', systemDevice: 'Desk' });
  choose(audio, 'asio');
  // Taken after `choose`, which put new objects into the list. Binding and probing change these
  // same objects, so `first` shows each later step.
  const [first, second] = audio.outputProfiles as [Profile, Profile];
  assert.deepEqual([first.systemDeviceId, second.systemDevice], ['', 'No Device']);

  // An id that begins with "asio:" already suits the engine, so `choose` leaves the profile alone,
  // and its missing driver is added to the list as offline.
  const drivers: FoundDevices = { kind: 'drivers', drivers: [] };
  const unplugged = audioWith({ systemDeviceId: 'asio:One', systemDevice: 'One' });
  choose(unplugged, 'asio');
  assert.deepEqual(outputsOf(unplugged, drivers), [
    { labels: ['Select ASIO Driver', 'One'], state: 'Offline' },
  ]);

  // The second row has no name and is called "ASIO Driver 2" after its place in the list.
  const row = { driverIndex: 0, clsid: '{1}', path: '', status: 'available' };
  const [none, one, other] = asioDriverOptions([
    { ...row, name: 'One' },
    { ...row, name: '' },
  ]);
  const bind = (option: typeof one) =>
    option &&
    applyAsioDriverOptionToProfile(audio.outputProfiles[0] as AudioProfile, 'output', option);
  const probe = { ok: true, status: '', outputCount: 8, sampleRate: 96000 };
  bind(one);
  bind(other);
  // This answer comes after the profile has moved on to the other driver. It must not be taken
  // over, so the profile still has no probe and its status is an error.
  applyAsioProbeToMatchingProfiles(audio, 'One', probe);
  assert.equal(asioStatus(first, 'output', []).text, 'Driver Error');
  applyAsioProbeToMatchingProfiles(audio, 'ASIO Driver 2', probe);
  assert.deepEqual([first.sampleRate, first.outputChannels, second.sampleRate], [96000, 8, 0]);
  assert.equal(asioStatus(first, 'output', []).detail, 'ASIO Driver: ASIO Driver 2 • 8 Outputs');
  // Told again, an answer replaces only a rate of 0, so 48000 stays although the driver says
  // 96000.
  Object.assign(first, { sampleRate: 48000 });
  applyAsioProbeToMatchingProfiles(audio, 'ASIO Driver 2', probe, 'again');
  assert.equal(first.sampleRate, 48000, 'The operator has chosen another rate.');
  bind(none);
  assert.equal(asioStatus(first, 'output', []).text, 'Driver Not Found');
});

test('each output has its device, rate and channels again when its engine is chosen again', () => {
  let audio = audioWith(
    { id: 'default-output', isDefault: true, systemDeviceId: 'default' },
    { id: 'a', name: 'PA', systemDeviceId: '1', sampleRate: 96000, outputChannels: 8 },
  );
  const before = structuredClone(audio);
  choose(audio, 'asio');
  choose(audio, 'wasapi-shared');
  assert.deepEqual(audio, before, 'A mere look changes nothing.');

  const [, driver] = asioDriverOptions([
    { name: 'One', driverIndex: 0, clsid: '{1}', path: '', status: 'available' },
  ]);
  // Looked up at each call, since every switch of engine and every `pageDocument` puts other
  // objects into the list.
  const pa = () => audio.outputProfiles[1] as AudioProfile;
  assert.ok(driver);
  choose(audio, 'asio');
  applyAsioDriverOptionToProfile(pa(), 'output', driver);
  pa().name = 'Hall';
  // Made under ASIO, this profile has no Windows device to return to, so it ends with an empty id
  // and 0 channels.
  audio.outputProfiles.push({ ...newProfile('output', 'b', []), ...driver.binding, name: 'Foyer' });
  // The new name "Hall" has to outlast each switch, while device, rate and channels come from what
  // was put aside for the engine.
  for (const engine of ['wasapi-shared', 'asio', 'wasapi-shared'] as const) {
    // The settings window was closed meanwhile.
    audio = pageDocument({ audio: JSON.parse(JSON.stringify(audio)) }).audio;
    choose(audio, engine);
    if (engine === 'asio') assert.equal(pa().systemDeviceId, 'asio:One');
  }
  assert.deepEqual(
    audio.outputProfiles.map((one) => [one.name, one.systemDeviceId, one.outputChannels]),
    [
      ['Default', 'default', 2],
      ['Hall', '1', 8],
      ['Foyer', '', 0],
    ],
  );
  assert.equal(pa().sampleRate, 96000);
});
