import assert from 'node:assert/strict';
import { test } from 'node:test';
import { sanitizeProfiles } from '../settings/audio-profiles';
import { defaultSettings } from '../settings/defaults';
import type { AudioProfile } from '../settings/profiles';
import {
  getAudioProfileByValue,
  getAudioProfileLabel,
  resolveSavedAudioProfileReference,
} from './audio-profiles';
import { cleanAudioPhysicalDeviceName } from './device-names';

const [main] = defaultSettings().audio.outputProfiles as [AudioProfile];
const profile = (id: string, systemDevice: string, more: Partial<AudioProfile> = {}) => ({
  ...main,
  id,
  name: id,
  systemDevice,
  systemDeviceId: `device-${id}`,
  isDefault: false,
  ...more,
});

test('a saved output finds its profile, also by the device of older shows', () => {
  const profiles = [
    main,
    profile('pa', 'Rig 8'),
    profile('left', 'Twin'),
    profile('right', 'Twin', { legacyDeviceIds: ['old-right'] }),
    profile('hall', 'Card → Output', { nativeDeviceName: 'Speakers (Card)', deviceName: 'Card' }),
  ];
  const cases: [reference: unknown, found: string][] = [
    ['', 'unassigned'],
    ['Default', 'unassigned'],
    [' pa ', 'pa'],
    ['device-pa', 'pa'],
    ['Speakers (Rig  8)', 'pa'],
    ['Default - Rig 8', 'pa'],
    ['old-right', 'right'],
    ['Twin', 'missing: Twin'],
    ['gone', 'missing: gone'],
    ['speakers (card)', 'hall'],
    ['Card', 'hall'],
    ['Headphones (Card)', 'missing: Headphones (Card)'],
  ];
  for (const [reference, found] of cases) {
    const saved = resolveSavedAudioProfileReference(profiles, reference);
    const text = {
      unassigned: () => 'unassigned',
      resolved: () => saved.state === 'resolved' && saved.profile.id,
      missing: () => saved.state === 'missing' && `missing: ${saved.reference}`,
    };
    assert.equal(text[saved.state](), found, `${reference}`);
  }
});

test('the default of an older show is the default profile only where that has a device', () => {
  const migrate = { migrateLegacyDefault: true } as const;
  const own = { ...main, nativeDeviceId: 'endpoint-1' };
  assert.equal(resolveSavedAudioProfileReference([main], 'default', migrate).state, 'unassigned');
  assert.deepEqual(resolveSavedAudioProfileReference([own], 'default', migrate), {
    state: 'resolved',
    profile: own,
  });
});

test('device names lose what the system adds', () => {
  for (const [name, cleaned] of [
    ['Default - Speakers (X Audio)', 'X Audio'],
    ['Communications - Headset', 'Headset'],
    ['Default Audio Device', 'Default Audio Device'],
    ['Line (2- Interface)', '2- Interface'],
  ] as const) {
    assert.equal(cleanAudioPhysicalDeviceName(name), cleaned);
  }
});

test('the inspector shows a missing output as offline, and none as the default', () => {
  const profiles = [profile('nameless', 'X', { name: '', systemDeviceId: '' }), main];
  const cases: [value: string, label: string][] = [
    ['', 'Default'],
    ['default', 'Default'],
    ['X', 'X'],
    ['gone', 'gone (Offline)'],
  ];
  for (const [value, label] of cases) {
    const found = getAudioProfileByValue(profiles, 'output', value);
    assert.equal(found && getAudioProfileLabel(found, 'output', 1), label, value);
  }
});

test('the default output is found by the id that it had before', () => {
  const [pa] = sanitizeProfiles([{ id: 'pa', name: 'PA', isDefault: true }], 'output');
  assert.ok(pa);
  for (const id of ['pa', 'default-output']) {
    const saved = resolveSavedAudioProfileReference([pa], id);
    assert.equal(saved.state === 'resolved' && saved.profile, pa, id);
    assert.equal(getAudioProfileByValue([pa], 'output', id), pa, id);
  }
});

test('outputs are called by what tells them apart', () => {
  const cases: [name: string, device: string, label: string][] = [
    ['Output 3', 'X', 'X'],
    ['PA', 'X', 'PA - X'],
    ['PA', 'Default Audio Device', 'PA'],
  ];
  for (const [name, device, label] of cases) {
    assert.equal(getAudioProfileLabel(profile('one', device, { name }), 'output', 1), label);
  }
});
