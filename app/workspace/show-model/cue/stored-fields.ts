/*
 * Turns a record of unknown values, as a show file holds it, into the fields of a cue. Tables pair
 * each field name with the reader for its kind of value, and a nested record such as the start
 * rules gets a reader made from a table of its own, which then serves as one entry in the cue's
 * table. The tables are built while the module loads, so a nested reader has to stand above the
 * table that uses it. readStoredFields runs the cue's table first and strips the runtime fields
 * after that; its result is still typed as unknown values, so callers have to narrow them.
 */
import type { AnyRecord } from '../../../bridge/request';
import type { FadeFields, StartRules } from '../../../morvane-core/control/start-rules';
import {
  type FieldReaders,
  readerOfChoice,
  readerOfFields,
  readFlag,
  readList,
  readNumber,
  readRecord,
  readText,
} from '../../../morvane-core/settings/field-readers';
import { readGainEnvelope } from '../../../morvane-core/sound/gain-envelope';
import { readDb } from '../../../morvane-core/sound/levels';
import type { CueRecord, CueRouting } from './cue';
import { readMediaRecord } from './cue-media';
import { readMixerOutputRows } from './cue-sound';

/** What a stored file says, before it is known to be what it should be. */
export type StoredRecord = { readonly [field: string]: unknown };

/**
 * Spread into both the start rules and the cue itself, so a field added or changed here is read in
 * both places. The times stay text at this point; nothing here parses them into seconds.
 */
const fades: FieldReaders<FadeFields> = {
  fadeInEnabled: readFlag,
  fadeInTime: readText,
  fadeOutEnabled: readFlag,
  fadeOutTime: readText,
  stopFadeEnabled: readFlag,
  stopFadeTime: readText,
};

/** The other fields of rules are read by the code that knows their values. */
const readStartRules = readerOfFields<StartRules>({
  hotCueEnabled: readFlag,
  hotCueKey: readText,
  clockTriggerEnabled: readFlag,
  clockTriggerTime: readText,
  clockDays: readerOfFields({
    mon: readFlag,
    tue: readFlag,
    wed: readFlag,
    thu: readFlag,
    fri: readFlag,
    sat: readFlag,
    sun: readFlag,
  }),
  timecodeTriggerEnabled: readFlag,
  timecodeTriggerValue: readText,
  midiTriggerEnabled: readFlag,
  midiProfileId: readText,
  oscTriggerEnabled: readFlag,
  oscAddress: readText,
  oscAddressAuto: readFlag,
  ...fades,
  audioAction: readerOfChoice('none', 'duck-audio', 'fade-in', 'fade-out'),
  audioActionSource: readText,
  duckLevelDb: readDb,
  duckTime: readNumber,
  duckAudioEnabled: readFlag,
  duckAmountDb: readText,
});

/**
 * Reads only the nested `routing` record. The cue's own videoOutput, routingInputDeviceId and
 * routingInputChannels have separate entries in the cue's table, and no value is carried from one
 * place to the other here.
 */
const readRouting = readerOfFields<CueRouting & Pick<CueRecord, 'videoOutput'>>({
  outputDeviceId: readText,
  videoOutput: readText,
  inputDeviceId: readText,
  inputChannels: readText,
});

/** What reads each field. Those that aren't here are read by the code that knows their values. */
const readCueFields = readerOfFields<{ readonly [Field in keyof CueRecord]: unknown }>({
  id: readText,
  type: readText,
  number: readText,
  name: readText,
  notes: readText,
  color: readText,
  armed: readFlag,
  parentId: readText,
  parentNumber: readText,
  parentIndex: readNumber,
  level: readNumber,
  collapsed: readFlag,
  preWait: readText,
  postWait: readText,
  autoFollow: readFlag,
  duration: readText,
  durationSeconds: readNumber,
  loopEnabled: readFlag,
  loop: readFlag,
  loopIn: readText,
  loopOut: readText,
  startTime: readText,
  endTime: readText,
  file: readText,
  text: readText,
  mvmedia: readMediaRecord,
  cueEditorMarkers: readRecord,
  pointsSeconds: readNumber,
  cueEditorGainEnvelope: readGainEnvelope,
  processorEffects: readRecord,
  audioOutput: readText,
  audioSampleRate: readText,
  routingInputDeviceId: readText,
  routingInputChannels: readText,
  routing: readRouting,
  sourceChannels: readList,
  routingMatrix: readRecord,
  mixerSourceDb: readDb,
  mixerAssignLeft: readText,
  mixerAssignRight: readText,
  mixerOutputRouting: readMixerOutputRows,
  mixer: readerOfFields({ outputRoutes: readMixerOutputRows, outputTrims: readRecord }),
  selectedMixerOutputNumber: readNumber,
  mixerGroupDb: readDb,
  groupMixerDb: readDb,
  ...fades,
  fadeGainTime: readNumber,
  fadeGainDb: readDb,
  videoOutput: readText,
  selectedVideoZoneIds: readList,
  videoRouting: readRecord,
  startRules: readStartRules,
  actionCueId: readText,
  devampTarget: readText,
  oscProfileId: readText,
  oscMessage: readText,
  midiProfileId: readText,
  timecodeMidiProfileId: readText,
  timecodeSource: readText,
  timecodeFrameRate: readText,
  timecodeRangeFrom: readText,
  timecodeRangeTo: readText,
});

/**
 * Fields that mean something only while the application runs. Older versions may have stored them.
 */
const NEVER_STORED = [
  'fileBlob',
  'fileObjectUrl',
  '_transportFadeGain',
  '_duckAudioGain',
  '_gainEnvelopeRuntimeGain',
  '_activeSourceGainFadeActiveId',
  'nativeAudioPreparationState',
  'nativeAudioPreparationError',
  'nativeAudioPreparationHandle',
];

/** A cue's fields as they were stored. One of the wrong kind counts as missing. */
export function readStoredFields(stored: StoredRecord): StoredRecord {
  // The spread makes a new object, so the deletes below can't reach into what the reader returned.
  const fields: AnyRecord = { ...readCueFields(stored) };
  // The cue's table has no reader for any of these names, so they are removed by name here,
  // whatever the table does with fields it doesn't list.
  for (const field of NEVER_STORED) delete fields[field];
  return fields;
}
