/*
 * Checks the way from typed text to a label, from a label to a frame number and back, and from a
 * cue's stored fields to its range and readiness. Typed text is filled up first, then tested
 * against the rate, and only then computed with. Drop frame gets the most cases, because its
 * labels and frame numbers drift apart by two in nine of every ten minutes.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { MidiProfile } from '../settings/profiles';
import {
  completeTimecodeInput,
  formatTimecodeDurationFrames,
  formatTimecodeFrameNumber,
  getTimecodeCueRange,
  getTimecodeCueValidation,
  normalizeTimecodeValue,
  parseTimecodeToFrameNumber,
  type TimecodeCueFields,
} from './timecode';

test('what the operator types becomes a label', () => {
  // Text with more than four parts, or a part that isn't one or two digits, comes back trimmed but
  // otherwise unchanged.
  const cases: [typed: string, label: string][] = [
    ['', ''],
    ['1', '01:00:00:00'],
    [' 1 : 2 ', '01:02:00:00'],
    ['10:00:05', '10:00:05:00'],
    ['1:2:3:4:5', '1:2:3:4:5'],
    ['1.5', '1.5'],
  ];
  for (const [typed, label] of cases) assert.equal(completeTimecodeInput(typed), label, typed);
});

test('only labels that exist at the rate are taken', () => {
  // Hour 24 is taken only as exactly 24:00:00:00. A label that drop frame skips, such as
  // 00:01:00:00, is still taken.
  const cases: [text: unknown, rate: string, taken: boolean][] = [
    ['00:00:00:25', '25', false],
    ['00:00:00:25', '30', true],
    ['24:00:00:00', '25', true],
    ['24:00:00:01', '25', false],
    ['00:60:00:00', '25', false],
    ['00:01:00:00', '29.97df', true],
    [undefined, '25', false],
  ];
  for (const [text, rate, taken] of cases) {
    assert.equal(normalizeTimecodeValue(text, rate, 'no'), taken ? text : 'no', `${text} ${rate}`);
  }
});

test('frame numbers and labels agree', () => {
  // For 02:00:03:18 in drop frame, 7203 seconds times 30 plus 18 is 216,108; 108 of the 120
  // minutes drop two labels each, which leaves 215,892.
  const cases: [label: string, rate: string, frame: number][] = [
    ['01:00:00:00', '25', 90_000],
    ['01:00:00:00', '23.976', 86_400],
    ['01:00:00:00', '29.97ndf', 108_000],
    ['01:00:00:00', '29.97df', 107_892],
    ['02:00:03:18', '29.97df', 215_892],
    ['00:00:59:29', '29.97df', 1799],
    ['00:01:00:02', '29.97df', 1800],
    ['00:10:00:00', '29.97df', 17_982],
    ['23:59:59:29', '29.97df', 2_589_407],
  ];
  for (const [label, rate, frame] of cases) {
    assert.equal(parseTimecodeToFrameNumber(label, rate), frame, `${label} ${rate}`);
    assert.equal(formatTimecodeFrameNumber(frame, rate), label, `${frame} ${rate}`);
  }
  // A drop-frame day has 144 times 17,982 frames, so this number is the first of the next day.
  assert.equal(formatTimecodeFrameNumber(2_589_408, '29.97df'), '00:00:00:00');
  // 1800 less the two dropped labels is 1798, the frame that 00:00:59:28 also bears.
  assert.equal(parseTimecodeToFrameNumber('00:01:00:00', '29.97df'), 1798, 'a dropped label');
  assert.equal(formatTimecodeFrameNumber(Number.NaN, '25'), '00:00:00:00');
  assert.equal(formatTimecodeDurationFrames(100 * 3600 * 25, '25'), '100:00:00:00');
});

test('a Timecode cue ends after it begins', () => {
  // Without an end, the cue gets nominal fps times 3600 frames, which in drop frame ends at
  // 02:00:03:18. From 23:30 that end wraps to 00:30, before the start, so the range shrinks to one
  // second.
  const cases: [cue: TimecodeCueFields, from: string, to: string, frames: number][] = [
    [{ timecodeFrameRate: '25' }, '01:00:00:00', '02:00:00:00', 90_000],
    [{ timecodeFrameRate: '29.97df' }, '01:00:00:00', '02:00:03:18', 108_000],
    [{ timecodeFrameRate: '30', timecodeRangeFrom: '23:30' }, '23:30:00:00', '23:30:01:00', 30],
    [{ timecodeFrameRate: '25', timecodeTime: '5' }, '05:00:00:00', '06:00:00:00', 90_000],
    [
      { timecodeFrameRate: '25', timecodeRangeFrom: '2', timecodeRangeTo: '1' },
      '02:00:00:00',
      '02:00:01:00',
      25,
    ],
  ];
  for (const [cue, from, to, durationFrames] of cases) {
    const range = getTimecodeCueRange(cue);
    assert.deepEqual([range.from, range.to, range.durationFrames], [from, to, durationFrames]);
  }
});

test('a Timecode cue says what it lacks', () => {
  const profile: MidiProfile = {
    id: 'desk',
    name: 'Desk',
    enabled: true,
    isDefault: true,
    inputId: '',
    inputName: 'None',
    outputId: '',
    outputName: 'Desk Out',
    receive: true,
    send: true,
  };
  const mtc = { timecodeSource: 'mtc', timecodeMidiProfileId: 'desk' };
  const port = { id: '7', name: ' desk out' };
  // An output id finds the port even when the stored name doesn't. Mixer output 0.4 rounds to 0,
  // which counts as none.
  const cases: [cue: TimecodeCueFields, profile: Partial<MidiProfile>, message: string][] = [
    [{}, {}, 'Ready'],
    [mtc, {}, 'Ready'],
    [{ timecodeSource: 'MTC' }, {}, 'Select MIDI Profile'],
    [mtc, { id: 'other' }, 'MIDI Profile Not Found'],
    [mtc, { enabled: false }, 'MIDI Profile Disabled'],
    [mtc, { send: false }, 'MIDI Send Disabled'],
    [mtc, { outputName: 'None' }, 'Select MIDI Output'],
    [mtc, { outputName: 'Gone' }, 'MIDI Output Not Found'],
    [mtc, { outputName: 'Gone', outputId: '7' }, 'Ready'],
    [{ timecodeSource: 'ltc', timecodeMixerOutput: 0.4 }, {}, 'No Mixer Output Assigned'],
    [{ timecodeSource: 'ltc', timecodeMixerOutput: 1 }, {}, 'Ready'],
  ];
  for (const [cue, changes, message] of cases) {
    const answer = getTimecodeCueValidation(cue, [{ ...profile, ...changes }], [port]);
    assert.deepEqual([answer.ok, answer.message], [message === 'Ready', message]);
  }
});
