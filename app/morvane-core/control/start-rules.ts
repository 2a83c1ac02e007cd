import type { DeepReadonly } from '../deep-readonly';
import {
  asStored,
  type FieldsOf,
  type Reader,
  readerOfChoice,
  readerOfFields,
  readFlag,
  readNumber,
  readText,
} from '../settings/field-readers';
import { currentMidiProfileId, midiDeviceNameOf } from '../settings/midi-profiles';
import type { MidiProfile } from '../settings/profiles';
import { readDb } from '../sound/levels';
import { withPlainDigits } from '../time-text';
import { type FoundProfile, findListeningProfile } from './midi-readiness';
import { type AssignedControl, isAssigned } from './read-control';
import { type MidiAssignment, type MidiInputMessage, midiControlText } from './shortcuts';

/** How a cue fades. Times are seconds as text. */
export const FADE_FIELDS = {
  fadeInEnabled: readFlag,
  fadeInTime: readText,
  fadeOutEnabled: readFlag,
  fadeOutTime: readText,
  stopFadeEnabled: readFlag,
  stopFadeTime: readText,
};

/** Each rule, and what reads it of a file. */
const RULES = {
  hotCueEnabled: readFlag,
  /** Like "Ctrl + Shift + Q"; "Not Assigned" means none. */
  hotCueKey: readText,

  clockTriggerEnabled: readFlag,
  /** Local time of day, "HH:MM:SS", whatever the period. */
  clockTriggerTime: readText,
  /** How the inspector shows the time. */
  clockTriggerPeriod: asStored<'24h' | 'am' | 'pm'>(),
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
  /** "HH:MM:SS:FF". */
  timecodeTriggerValue: readText,

  midiTriggerEnabled: readFlag,
  midiProfileId: readText,
  midiAssignment: asStored<MidiAssignment | null>(),

  oscTriggerEnabled: readFlag,
  oscAddress: readText,
  /** The address follows the cue's number. */
  oscAddressAuto: readFlag,

  ...FADE_FIELDS,

  audioAction: readerOfChoice('none', 'duck-audio', 'fade-in', 'fade-out'),
  audioActionSource: readText,
  /** What other sound is lowered to, at most 0. */
  duckLevelDb: readDb,
  /** Seconds. */
  duckTime: readNumber,
  /** Older forms of `audioAction` and `duckLevelDb`, written for older readers. */
  duckAudioEnabled: readFlag,
  duckAmountDb: readText,
};

/** What switches each trigger of a cue on. */
export const TRIGGER_SWITCHES = [
  'hotCueEnabled',
  'clockTriggerEnabled',
  'timecodeTriggerEnabled',
  'midiTriggerEnabled',
  'oscTriggerEnabled',
] as const satisfies readonly (keyof typeof RULES)[];

export interface FadeFields extends FieldsOf<typeof FADE_FIELDS> {}

/** What starts a cue besides GO, and what it does to other sound when it starts. */
export interface StartRules extends FieldsOf<typeof RULES> {}

export const readStartRules: Reader<StartRules> = readerOfFields(RULES);

type Rules = DeepReadonly<StartRules>;

/** The address that starts a cue unless the operator chose another. */
export function getDefaultAutomationOscMessage(cueNumber: string): string {
  return `/Tavolen/${cueNumber.trim()}/Play`;
}

/** The address that starts this cue, and that the inspector shows. */
export function getAutomationOscAddress(cue: { number: string; startRules?: Rules }): string {
  return cue.startRules?.oscAddress || getDefaultAutomationOscMessage(cue.number);
}

/**
 * The address as it is compared, without slashes at its end; '' when it is none. Devices send plain
 * digits, also for a cue whose number comes from an Arabic keyboard.
 */
export function normalizeAutomationOscAddress(address: unknown): string {
  const text = withPlainDigits(String(address ?? '')).trim();
  return text.startsWith('/') ? text.replace(/(?<=.)\/+$/, '') : '';
}

/** What older shows store of a MIDI trigger. */
interface OldMidiRule {
  midiDevice?: unknown;
  midiChannel?: unknown;
  midiNote?: unknown;
}

/** The note or controller that starts the cue, also of an older show. */
export function normalizeAutomationMidiAssignment(rules: Rules): AssignedControl | null {
  const { midiAssignment } = rules;
  const type = String(midiAssignment?.type ?? '').toLowerCase();
  if (midiAssignment && (type === 'note' || type === 'cc')) {
    return {
      deviceId: String(midiAssignment.deviceId ?? ''),
      deviceName: String(midiAssignment.deviceName ?? ''),
      type,
      channel: whole(midiAssignment.channel, 1, 16),
      number: whole(midiAssignment.number, 0, 127),
    };
  }
  const { midiDevice, midiChannel, midiNote }: OldMidiRule = rules as OldMidiRule;
  if (!midiDevice && midiNote === undefined) return null;
  return {
    deviceId: '',
    deviceName: midiDeviceNameOf(String(midiDevice ?? '')),
    type: 'note',
    channel: whole(midiChannel, 1, 16),
    number: whole(midiNote, 0, 127),
  };
}

/** The rules with their MIDI trigger as it is stored now; the same record when nothing is old. */
export function migrateAutomationMidiStartRule(
  rules: Rules,
  profiles: readonly DeepReadonly<MidiProfile>[],
): Rules {
  const { midiDevice, midiChannel, midiNote, ...kept }: Rules & OldMidiRule = rules;
  const assignment = normalizeAutomationMidiAssignment(rules);
  const device = String(midiDevice || assignment?.deviceId || assignment?.deviceName || '').trim();
  const profile = profiles.find(
    ({ inputId, inputName }) =>
      device !== '' && (inputId.trim() === device || plain(inputName) === plain(device)),
  );
  const midiProfileId = currentMidiProfileId(rules.midiProfileId, profiles) || profile?.id;
  const migrated = {
    ...kept,
    ...(assignment && { midiAssignment: assignment }),
    ...(midiProfileId && { midiProfileId }),
  };
  return JSON.stringify(migrated) === JSON.stringify(rules) ? rules : migrated;
}

export function formatAutomationMidiAssignment(assignment: MidiAssignment | null): string {
  return assignment?.type ? midiControlText(assignment) : 'Not Assigned';
}

/** Whether the message, heard through this profile, starts a cue with these rules. */
export function midiStartRuleMatchesMessage(
  rules: Rules,
  message: Omit<MidiInputMessage, 'device'>,
  profile: DeepReadonly<MidiProfile>,
): boolean {
  const assignment = normalizeAutomationMidiAssignment(rules);
  if (!rules.midiTriggerEnabled || !assignment) return false;
  if (!rules.midiProfileId || rules.midiProfileId !== profile.id) return false;
  if (message.type === 'cc' && message.value === 0) return false;
  return isAssigned(assignment, {
    ...message,
    deviceId: message.deviceId || profile.inputId,
    deviceName: message.deviceName || profile.inputName,
  });
}

/**
 * The note or controller that starts a cue with these rules, and the profile that hears it, or why
 * none does. Null when none is to start the cue.
 */
export function findMidiTrigger(
  rules: Rules,
  profiles: readonly DeepReadonly<MidiProfile>[],
): ({ control: AssignedControl } & FoundProfile) | null {
  const control = normalizeAutomationMidiAssignment(rules);
  if (!rules.midiTriggerEnabled || !control) return null;
  const found = findListeningProfile(rules.midiProfileId, profiles);
  if (!found.profile) return { control, ...found };
  const { inputId: deviceId, inputName: deviceName } = found.profile;
  // What an older show doesn't name can be any device.
  const areNamed = control.deviceName !== '' && midiDeviceNameOf(deviceName) !== '';
  return areNamed && !isAssigned(control, { ...control, deviceId, deviceName })
    ? { control, fault: `Captured On ${control.deviceName}` }
    : { control, ...found };
}

function whole(value: unknown, least: number, most: number): number {
  const number = Math.round(Number(value));
  return Number.isNaN(number) ? least : Math.min(most, Math.max(least, number));
}

function plain(text: string): string {
  return text.trim().toLowerCase();
}
