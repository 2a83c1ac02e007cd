import type { FadeFields, StartRules } from '../../../morvane-core/control/start-rules';
import { isRecord } from '../../../morvane-core/settings/stored-values';
import { readDb } from '../../../morvane-core/sound/levels';
import type { CueRecord } from './cue';

/** What a stored file says, before it is known to be what it should be. */
export type StoredRecord = { readonly [field: string]: unknown };

/** Answers undefined for what can't be read. */
const readers = {
  text: (value: unknown) => (typeof value === 'number' ? String(value) : ofType('string', value)),
  number(value: unknown) {
    const number = typeof value === 'string' && value.trim() ? Number(value) : value;
    return Number.isFinite(number) ? number : undefined;
  },
  level: (value: unknown) => readDb(value),
  flag: (value: unknown) => ofType('boolean', value),
  record: (value: unknown) => (isRecord(value) ? value : undefined),
  list: (value: unknown) => (Array.isArray(value) ? value : undefined),
};

type Kinds<Fields> = { readonly [Field in keyof Fields]?: keyof typeof readers };

const fadeKinds: Kinds<FadeFields> = {
  fadeInEnabled: 'flag',
  fadeInTime: 'text',
  fadeOutEnabled: 'flag',
  fadeOutTime: 'text',
  stopFadeEnabled: 'flag',
  stopFadeTime: 'text',
};

/**
 * What kind of value each field has. Fields that aren't here are read by the code that knows their
 * values.
 */
const cueKinds: Kinds<CueRecord> = {
  id: 'text',
  type: 'text',
  number: 'text',
  name: 'text',
  notes: 'text',
  color: 'text',
  armed: 'flag',
  parentId: 'text',
  parentNumber: 'text',
  parentIndex: 'number',
  level: 'number',
  collapsed: 'flag',
  preWait: 'text',
  postWait: 'text',
  autoFollow: 'flag',
  duration: 'text',
  durationSeconds: 'number',
  loopEnabled: 'flag',
  loop: 'flag',
  loopIn: 'text',
  loopOut: 'text',
  startTime: 'text',
  endTime: 'text',
  file: 'text',
  text: 'text',
  mvmedia: 'record',
  cueEditorMarkers: 'record',
  cueEditorGainEnvelope: 'record',
  processorEffects: 'record',
  audioOutput: 'text',
  audioSampleRate: 'text',
  routingInputDeviceId: 'text',
  routingInputChannels: 'text',
  routing: 'record',
  sourceChannels: 'list',
  routingMatrix: 'record',
  mixerSourceDb: 'level',
  mixerAssignLeft: 'text',
  mixerAssignRight: 'text',
  mixerOutputRouting: 'list',
  mixer: 'record',
  selectedMixerOutputNumber: 'number',
  mixerGroupDb: 'level',
  groupMixerDb: 'level',
  ...fadeKinds,
  fadeGainTime: 'number',
  fadeGainDb: 'level',
  videoOutput: 'text',
  selectedVideoZoneIds: 'list',
  videoRouting: 'record',
  startRules: 'record',
  actionCueId: 'text',
  devampTarget: 'text',
  oscProfileId: 'text',
  oscMessage: 'text',
  midiProfileId: 'text',
  timecodeMidiProfileId: 'text',
  timecodeSource: 'text',
  timecodeFrameRate: 'text',
  timecodeRangeFrom: 'text',
  timecodeRangeTo: 'text',
};

const routingKinds = {
  outputDeviceId: 'text',
  videoOutput: 'text',
  inputDeviceId: 'text',
  inputChannels: 'text',
} as const;

const startRuleKinds: Kinds<StartRules> = {
  hotCueEnabled: 'flag',
  hotCueKey: 'text',
  clockTriggerEnabled: 'flag',
  clockTriggerTime: 'text',
  clockDays: 'record',
  timecodeTriggerEnabled: 'flag',
  timecodeTriggerValue: 'text',
  midiTriggerEnabled: 'flag',
  midiProfileId: 'text',
  oscTriggerEnabled: 'flag',
  oscAddress: 'text',
  oscAddressAuto: 'flag',
  ...fadeKinds,
  audioActionSource: 'text',
  duckLevelDb: 'level',
  duckTime: 'number',
  duckAudioEnabled: 'flag',
  duckAmountDb: 'text',
};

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
  const fields = readKinds(stored, cueKinds);
  for (const field of NEVER_STORED) delete fields[field];
  if (isRecord(fields.startRules)) {
    fields.startRules = readKinds(fields.startRules, startRuleKinds);
  }
  if (isRecord(fields.routing)) fields.routing = readKinds(fields.routing, routingKinds);
  return fields;
}

function readKinds<Fields>(stored: StoredRecord, kinds: Kinds<Fields>): Record<string, unknown> {
  const fields: Record<string, unknown> = { ...stored };
  for (const [field, kind] of Object.entries<keyof typeof readers | undefined>(kinds)) {
    if (kind && field in fields) fields[field] = readers[kind](fields[field]);
  }
  return fields;
}

function ofType(type: 'string' | 'boolean', value: unknown): unknown {
  return typeof value === type ? value : undefined;
}
