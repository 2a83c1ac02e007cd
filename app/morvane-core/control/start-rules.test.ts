/*
 * Checks how a cue's OSC address and MIDI trigger are brought to one form and then compared. A
 * MIDI rule of an older show goes through migration first, and the normalized assignment is what
 * is formatted and matched. The tests share one listening profile, whose id ties a rule to the
 * messages heard through it.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { MidiProfile } from '../settings/profiles';
import {
  formatAutomationMidiAssignment,
  midiStartRuleMatchesMessage,
  migrateAutomationMidiStartRule,
  normalizeAutomationMidiAssignment,
  normalizeAutomationOscAddress,
  type StartRules,
} from './start-rules';

type Message = Parameters<typeof midiStartRuleMatchesMessage>[1];

const profile: MidiProfile = {
  id: 'keys',
  name: 'Keys',
  enabled: true,
  isDefault: true,
  inputId: 'in-1',
  inputName: 'Key Station',
  outputId: '',
  outputName: 'None',
  receive: true,
  send: false,
};

test('addresses are compared in plain digits, without the slashes at their end', () => {
  // The slash pattern needs a character before it, so a lone `/` survives. Text that doesn't begin
  // with a slash counts as no address.
  for (const [address, compared] of [
    [' /Tavolen/1/Play// ', '/Tavolen/1/Play'],
    ['/Tavolen/٧٠/Play', '/Tavolen/70/Play'],
    ['/', '/'],
    ['Tavolen/1', ''],
    [undefined, ''],
  ]) {
    assert.equal(normalizeAutomationOscAddress(address), compared);
  }
});

test('a MIDI trigger of an older show becomes one of today', () => {
  // Channel 0 lies below the range 1 to 16 and is raised to 1. The device name finds the profile
  // in spite of its case.
  const old = { midiTriggerEnabled: true, midiDevice: 'key station', midiChannel: 0, midiNote: 60 };
  const migrated = migrateAutomationMidiStartRule(old as StartRules, [profile]);
  assert.deepEqual(migrated, {
    midiTriggerEnabled: true,
    midiProfileId: 'keys',
    midiAssignment: {
      deviceId: '',
      deviceName: 'key station',
      type: 'note',
      channel: 1,
      number: 60,
    },
  });
  // Strict equality of objects compares identity, so a second migration must hand back the same
  // record, not an equal copy.
  assert.equal(migrateAutomationMidiStartRule(migrated, [profile]), migrated);
  const shown = formatAutomationMidiAssignment(normalizeAutomationMidiAssignment(migrated));
  assert.equal(shown, 'Ch 1 / Note 60');
});

test('a cue starts from its own note or controller alone', () => {
  const rules: StartRules = {
    midiTriggerEnabled: true,
    midiProfileId: 'keys',
    midiAssignment: { deviceId: '', deviceName: '', type: 'cc', channel: 2, number: 7 },
  };
  const moved: Message = {
    deviceId: 'in-1',
    deviceName: 'Key Station',
    type: 'cc',
    channel: 2,
    number: 7,
    value: 1,
  };
  const onDevice = (deviceName: string): StartRules => ({
    midiAssignment: { deviceId: '', deviceName, type: 'cc', channel: 2, number: 7 },
  });
  // Each row departs from the matching pair in at most one place, so a refusal has a single cause.
  const cases: [rules: StartRules, message: Partial<Message>, starts: boolean][] = [
    [{}, {}, true],
    [{}, { value: 0 }, false],
    [{}, { type: 'note' }, false],
    [{}, { channel: 3 }, false],
    [{ midiTriggerEnabled: false }, {}, false],
    [{ midiProfileId: '' }, {}, false],
    [{ midiProfileId: 'other' }, {}, false],
    [onDevice('key station '), {}, true],
    [onDevice('Pads'), {}, false],
  ];
  for (const [changes, message, starts] of cases) {
    assert.equal(
      midiStartRuleMatchesMessage({ ...rules, ...changes }, { ...moved, ...message }, profile),
      starts,
      JSON.stringify([changes, message]),
    );
  }
});
