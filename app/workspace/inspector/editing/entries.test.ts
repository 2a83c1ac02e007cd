import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openShow } from '../../../../test/support/run-show';
import {
  type Cue,
  type CueFields,
  getCueFadeSettings,
  getCueRuntimeMessage,
  mediaLengthFields,
  setCueRuntimeState,
} from '../../show-model';
import { audioActionFields } from '../actions/audio';
import { fadeFields } from '../actions/fade';
import { createMidiFields } from '../actions/midi';
import { createTimecodeFields } from '../actions/timecode';
import { cueEditorFields } from '../fields/cue-editor';
import { createTargetField, generalFields } from '../fields/general';
import { createRoutingFields } from '../fields/routing';
import { runModeFields } from '../fields/run-mode';
import { createTriggerFields } from '../fields/triggers';
import { createEntering } from './enter';
import { BULK_MIXED_VALUE, type Entry, type Field, readEntry, viewField } from './field';

const noSettings = {} as Parameters<typeof createRoutingFields>[0];
const fields: readonly Field[] = [
  ...generalFields,
  ...runModeFields,
  ...cueEditorFields,
  ...createTriggerFields(() => []),
  ...audioActionFields,
  ...fadeFields,
  ...createMidiFields(noSettings),
  ...createTimecodeFields(noSettings),
  ...createRoutingFields(noSettings),
];
const cueOf = (cue: Partial<Cue>) =>
  ({ id: '1', number: '1', name: 'One', type: 'Hold', armed: true, color: '', ...cue }) as Cue;
const fieldOf = (id: string) => fields.find((field) => field.id === id) as Field;
const enter = (id: string, entered: Entry, ...cues: Partial<Cue>[]) =>
  readEntry(fieldOf(id), cues.map(cueOf), entered);

test('an entry changes its own properties, and what goes with them', () => {
  const rules = { own: 1, fadeInEnabled: true, fadeInTime: '2', fadeOutEnabled: true };
  const ducking = { audioAction: 'duck-audio', duckLevelDb: 0, duckTime: 2 };
  const audio = { type: 'Audio', startRules: rules } as Partial<Cue>;
  const clock = { startRules: { clockTriggerTime: '09:00:00', clockTriggerPeriod: 'am' as const } };
  const noDays = { mon: false, tue: false, wed: false, thu: false, fri: false, sun: false };
  const timecode = {
    type: 'Timecode',
    timecodeRangeFrom: '05:10:00:29',
    timecodeRangeTo: '06:10:00:00',
    timecodeFrameRate: '30',
  } as const;

  /** Undefined for what can't be read; `{}` for what changes nothing. */
  const cases: [id: string, entered: Entry, cue: Partial<Cue>, changes: object | undefined][] = [
    ['propPreWait', '90', {}, { preWait: '01:30' }],
    ['propPreWait', '00:03', { preWait: '2.5' }, {}],
    ['propPreWait', '', { preWait: '00:05' }, { preWait: '00:00' }],
    ['propPreWait', 'soon', { preWait: '00:05' }, undefined],
    ['propDuration', '2.5', {}, { duration: '00:02.500', durationSeconds: 2.5 }],
    [
      'propDuration',
      '0',
      { duration: '00:05', durationSeconds: 5 },
      { duration: '00:00', durationSeconds: 0 },
    ],
    ['propDuration', '0', { type: 'Audio', file: 'a', durationSeconds: 9 }, {}],
    ['propDuration', '9', { type: 'Group' }, undefined],
    ['propDuration', '6', { type: 'Audio', ...mediaLengthFields(cueOf({}), 29) }, undefined],
    [
      'propNumber',
      '2',
      { startRules: { oscAddress: '/Tavolen/1/Play', oscAddressAuto: true } },
      { number: '2', startRules: { oscAddress: '/Tavolen/2/Play', oscAddressAuto: true } },
    ],
    ['propNumber', '2', { startRules: { oscAddress: '/mine' } }, { number: '2' }],

    ['propClockTriggerTime', '9:5', {}, { startRules: { clockTriggerTime: '09:05:00' } }],
    ['propClockTriggerTime', '１８：۳۰', {}, { startRules: { clockTriggerTime: '18:30:00' } }],
    ['propClockTriggerTime', '25', {}, undefined],
    [
      'propClockTriggerPeriod',
      'pm',
      clock,
      { startRules: { clockTriggerTime: '21:00:00', clockTriggerPeriod: 'pm' } },
    ],
    [
      'propClockTriggerEnabled',
      true,
      {},
      {
        startRules: {
          clockTriggerEnabled: true,
          clockTriggerTime: '12:00:00',
          clockDays: {
            mon: true,
            tue: true,
            wed: true,
            thu: true,
            fri: true,
            sat: true,
            sun: true,
          },
        },
      },
    ],
    [
      'propClockTriggerEnabled',
      true,
      { startRules: { clockTriggerTime: '18:30:00', clockDays: { ...noDays, sat: true } } },
      {
        startRules: {
          clockTriggerEnabled: true,
          clockTriggerTime: '18:30:00',
          clockDays: { ...noDays, sat: true },
        },
      },
    ],
    [
      'propTimecodeTriggerValue',
      '1:2',
      {},
      { startRules: { timecodeTriggerValue: '01:02:00:00' } },
    ],
    ['propTimecodeTriggerValue', 'x', {}, undefined],
    ['propOscAddress', '/go', {}, { startRules: { oscAddress: '/go', oscAddressAuto: false } }],
    [
      'propOscAddress',
      '',
      { number: '7', startRules: { oscAddress: '/go', oscAddressAuto: false } },
      { startRules: { oscAddress: '/Tavolen/7/Play', oscAddressAuto: true } },
    ],

    ['propAudioActionType', 'fade-in', audio, {}],
    [
      'propAudioActionType',
      'fade-out',
      audio,
      {
        startRules: {
          ...rules,
          audioAction: 'fade-out',
          audioActionSource: 'running-audio',
          fadeInEnabled: false,
          duckAudioEnabled: false,
          fadeOutTime: '2',
        },
      },
    ],
    ['propDuckTime', '5', audio, { startRules: { ...rules, fadeInTime: '5' } }],
    [
      'propDuckLevelDb',
      '3',
      { type: 'Audio', startRules: { ...ducking, duckLevelDb: -6 } } as Partial<Cue>,
      { startRules: { ...ducking, duckLevelDb: 0, duckAmountDb: '0' } },
    ],

    [
      'propControlFadeTime',
      '7.5',
      { type: 'Fade' },
      { fadeGainTime: 7.5, durationSeconds: 7.5, duration: '00:08' },
    ],
    ['propControlFadeDb', '-6 dB', { type: 'Fade' }, { fadeGainDb: -6 }],
    ['propControlFadeDb', 'inf', { type: 'Fade', fadeGainDb: -6 }, { fadeGainDb: -100 }],
    ['propControlFadeDb', '', { type: 'Fade', fadeGainDb: -6 }, { fadeGainDb: -100 }],
    ['propControlFadeDb', '−∞-6', { type: 'Fade', fadeGainDb: -6 }, undefined],
    ['propMidiActionVelocity', '0', { type: 'MIDI' }, { midiVelocity: 1 }],
    ['propMidiActionVelocity', '', { type: 'MIDI' }, undefined],

    [
      'propTimecodeActionFrom',
      '1',
      timecode,
      { timecodeRangeFrom: '01:00:00:00', timecodeRangeTo: '01:59:59:01' },
    ],
    [
      'propTimecodeActionFrom',
      '23:30',
      timecode,
      { timecodeRangeFrom: '23:30:00:00', timecodeRangeTo: '24:00:00:00' },
    ],
    ['propTimecodeActionTo', '5', timecode, undefined],
    [
      'propTimecodeActionRate',
      '25',
      timecode,
      { timecodeFrameRate: '25', timecodeRangeFrom: '05:10:00:24' },
    ],
    ['propTimecodeActionMixer', '1234', { type: 'Timecode' }, { timecodeMixerOutput: 123 }],

    [
      'propGroupLoopEnabled',
      'On',
      { type: 'Group', groupLoopCount: 1 },
      { groupLoopEnabled: true, groupLoopCount: 0, groupLoopMode: 'Infinite' },
    ],
    [
      'propGroupLoopCount',
      '3',
      { type: 'Group', groupLoopEnabled: true },
      { groupLoopCount: 3, groupLoopMode: 'Count' },
    ],
    ['propGroupPlaybackMode', 'Random', { type: 'Hold' }, undefined],
  ];
  for (const [id, entered, cue, expected] of cases) {
    const changes = enter(id, entered, cue);
    const [changed = {}] = changes ? changes.values() : [];
    assert.deepEqual(changes && changed, expected, `${id} ${entered} ${JSON.stringify(cue)}`);
  }
});

test('the fade of an older show is seen as it is heard, and gone once it is taken away', () => {
  const older = cueOf({ type: 'Audio', fadeInEnabled: true, fadeInTime: '5' });
  const shown = (cue: Cue) =>
    ['propAudioActionType', 'propDuckTime'].map((id) => viewField(fieldOf(id), [cue]).value);
  assert.deepEqual(shown(older), ['fade-in', '5.0']);

  const changed = (cue: Cue, id: string, entered: Entry) => ({
    ...cue,
    ...readEntry(fieldOf(id), [cue], entered)?.get(cue),
  });
  const shorter = changed(older, 'propDuckTime', '2');
  assert.deepEqual(shown(shorter), ['fade-in', '2.0']);
  assert.equal(getCueFadeSettings(shorter, 0).fadeIn, 2);
  const without = changed(shorter, 'propAudioActionType', 'none');
  assert.deepEqual(shown(without), ['none', '3.0']);
  assert.equal(getCueFadeSettings(without, 0).fadeIn, 0);
});

test('several cues show what they share, and take what all of them can take', () => {
  const view = (id: string, ...cues: Partial<Cue>[]) => viewField(fieldOf(id), cues.map(cueOf));
  const [early, late] = [{ preWait: '00:02' }, { preWait: '00:05' }];
  assert.equal(view('propPreWait', early, early).value, '00:02');
  const mixed = { value: null, isDisabled: false, isHidden: false, hint: 'Multiple Values' };
  assert.deepEqual(view('propPreWait', early, late), mixed);
  assert.equal(view('propName', early, late).hint, 'Select one cue to edit the name');
  // A heading between the cues has no delay, and doesn't make them differ.
  const heading = { type: 'Section' } as const;
  assert.equal(view('propPreWait', early, heading, early).value, '00:02');
  const looped = view('propCueLoopEnabled', { type: 'Audio' }, { type: 'Group' });
  assert.equal(looped.hint, 'This field is not compatible with every selected cue');

  const films = [['left', 'sky'], ['left']].map((selectedVideoZoneIds): Partial<Cue> => {
    return { type: 'Video', videoPlaybackMode: 'selected-zones', selectedVideoZoneIds };
  });
  // Empty boxes would take the left zone from both with the next tick.
  assert.equal(view('propSelectedZones', ...films).value, '["left","sky"]');
  assert.equal(view('propVideoPlaybackMode', ...films, { type: 'Video' }).value, null);

  const valuesOf = (changes: ReadonlyMap<Cue, CueFields> | undefined) =>
    changes && [...changes.values()];
  assert.deepEqual(valuesOf(enter('propPreWait', '00:05', early, heading, late)), [
    { preWait: '00:05' },
  ]);
  for (const [id, entered] of [
    ['propName', 'Two'],
    ['propCueLoopEnabled', true],
    ['propContinue', BULK_MIXED_VALUE],
  ] as const) {
    assert.equal(enter(id, entered, { type: 'Audio' }, { type: 'Group' }), undefined, id);
  }
  // In the morning for one, in the evening for the other: no half of the day is shown for both.
  const times = (['am', 'pm'] as const).map((clockTriggerPeriod, at) => ({
    startRules: { clockTriggerPeriod, clockTriggerTime: at === 0 ? '09:00:00' : '21:00:00' },
  }));
  for (const [cues, entered, stored] of [
    [times, '8', '08:00:00'],
    [times, '18:30', '18:30:00'],
    [times.slice(1), '8', '20:00:00'],
    [times.slice(1), '18:30', undefined],
  ] as const) {
    const found = valuesOf(enter('propClockTriggerTime', entered, ...cues));
    const expected = stored && cues.map(() => stored);
    assert.deepEqual(
      found?.map(({ startRules }) => startRules?.clockTriggerTime),
      expected,
    );
  }
});

test('a target in the digits of another keyboard is the cue of that number, unless one is called so', () => {
  const types = { '12': 'Audio', '۴': 'Audio', '9': 'Fade' };
  const cues = Object.entries(types).map(([number, type]) => ({ number, type }));
  const { services, cue } = openShow({ cues });
  const targets = ['۱۲', '۴', '۳'].map((typed) => {
    const changes = readEntry(createTargetField(services), [cue('9')], typed);
    return changes?.get(cue('9'))?.actionCueId;
  });
  assert.deepEqual(targets, ['12', '۴', '3']);
});

test('the error of a failed cue goes once the cue is given something else to play', () => {
  const { services, cue } = openShow({ cues: [{ number: '1', type: 'Audio' }] });
  const { store } = createEntering(services);
  const failed = cue('1');
  setCueRuntimeState(failed, 'ERROR', 'No such file');
  const messages = [{ name: 'Bell' }, { audioOutput: 'stage' }].map((fields) => {
    store(new Map([[failed, fields]]), 'Edit');
    return getCueRuntimeMessage(failed);
  });
  assert.deepEqual(messages, ['No such file', '']);
});
