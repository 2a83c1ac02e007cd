import { automationClockTo24Hour } from '../../../morvane-core/control/clock-time';
import { getHotKeyName } from '../../../morvane-core/control/key-holder';
import {
  getAutomationOscAddress,
  normalizeAutomationMidiAssignment,
  normalizeAutomationOscAddress,
  TRIGGER_SWITCHES,
} from '../../../morvane-core/control/start-rules';
import {
  getTimecodeRateInfo,
  normalizeTimecodeValue,
  parseTimecodeToFrameNumber,
  type TimecodeFrameRate,
} from '../../../morvane-core/control/timecode';
import { withPlainDigits } from '../../../morvane-core/time-text';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import type { Control } from '..';

/** Something that cues can wait for, or be called by. */
export type Call =
  /** "٧٠" and "70" are one number here. */
  | { number: string }
  | { oscAddress: string }
  /** As `getHotKeyName` names it. */
  | { hotKey: string }
  | { midiProfileId: string; type: string; channel: number; note: number }
  /** "HH:MM:SS", on this day of the week. */
  | { timeOfDay: string; weekday: string }
  | { frame: number; frameRate: TimecodeFrameRate };

/** Who listens to what, kept as the show changes: no event looks at all cues of a show. */
export interface Listeners extends Pick<Control, 'findSwitchedOff'> {
  /** The cues of all lists that one of these calls is for, in the order of the show. */
  find(...calls: Call[]): Cue[];
  /** All cues that something calls by more than their number, in no order. */
  getTriggered(): Cue[];
}

/** Timecode labels are counted in four ways. Each gives a cue's position another frame number. */
const COUNTED_RATES: readonly TimecodeFrameRate[] = ['24', '25', '29.97df', '30'];

export function createListeners(services: Needs<'show'>): Listeners {
  const byCall = new Map<string, Set<Cue>>();
  const callsOf = new Map<Cue, string[]>();
  let isFollowing = false;

  function forget(cue: Cue): void {
    for (const call of callsOf.get(cue) ?? []) {
      const cues = byCall.get(call);
      cues?.delete(cue);
      if (cues?.size === 0) byCall.delete(call);
    }
    callsOf.delete(cue);
  }

  function note(cue: Cue): void {
    forget(cue);
    const calls = getCallsFor(cue).map(keyOf);
    callsOf.set(cue, calls);
    for (const call of calls) {
      const cues = byCall.get(call);
      if (cues) cues.add(cue);
      else byCall.set(call, new Set([cue]));
    }
  }

  function noteRows(): void {
    const { show } = services;
    for (const cue of callsOf.keys()) if (!show.homeOf(cue)) forget(cue);
    for (const { cues } of show.lists) {
      for (const cue of cues) if (!callsOf.has(cue)) note(cue);
    }
  }

  function follow(): void {
    isFollowing = true;
    noteRows();
    services.show.onChange((changes) => {
      if (changes.some(({ what }) => what === 'rows' || what === 'lists')) noteRows();
      for (const change of changes) if (change.what === 'cue') note(change.cue);
    });
  }

  function placeOf(cue: Cue): [list: number, row: number] {
    const { show } = services;
    const list = show.homeOf(cue);
    return list ? [show.lists.indexOf(list), list.cues.indexOf(cue)] : [-1, -1];
  }

  return {
    getTriggered() {
      if (!isFollowing) follow();
      return [...callsOf].flatMap(([cue, calls]) => (calls.length > 1 ? [cue] : []));
    },

    findSwitchedOff(gone) {
      if (!isFollowing) follow();
      const lost = new Set(gone.flatMap(getTriggers).map(keyOf));
      for (const key of lost) if (byCall.has(key)) lost.delete(key);
      if (lost.size === 0) return [];
      const cues = services.show.lists.flatMap((list) => list.cues);
      return cues.filter((cue) =>
        getTriggers(switchedOn(cue)).some((call) => lost.has(keyOf(call))),
      );
    },

    find(...calls) {
      if (!isFollowing) follow();
      const found = new Set(calls.flatMap((call) => [...(byCall.get(keyOf(call)) ?? [])]));
      if (found.size < 2) return [...found];
      return [...found]
        .map((cue) => ({ cue, place: placeOf(cue) }))
        .sort(({ place: a }, { place: b }) => a[0] - b[0] || a[1] - b[1])
        .map(({ cue }) => cue);
    },
  };
}

const getCallsFor = (cue: Cue): Call[] => [{ number: cue.number }, ...getTriggers(cue)];

function getTriggers(cue: Cue): Call[] {
  const rules = cue.startRules ?? {};
  const calls: Call[] = [];
  const oscAddress = normalizeAutomationOscAddress(getAutomationOscAddress(cue));
  if (rules.oscTriggerEnabled && oscAddress) calls.push({ oscAddress });
  const hotKey = getHotKeyName(rules);
  if (hotKey) calls.push({ hotKey });
  const timeOfDay = automationClockTo24Hour(rules.clockTriggerTime ?? '');
  if (rules.clockTriggerEnabled && timeOfDay) {
    for (const [weekday, isTicked] of Object.entries(rules.clockDays ?? {})) {
      if (isTicked) calls.push({ timeOfDay, weekday });
    }
  }
  const midi = rules.midiTriggerEnabled && normalizeAutomationMidiAssignment(rules);
  if (midi && rules.midiProfileId) {
    const { type, channel, number: note } = midi;
    calls.push({ midiProfileId: rules.midiProfileId, type, channel, note });
  }
  for (const frameRate of COUNTED_RATES) {
    const frame = getTimecodeTriggerFrame(cue, frameRate);
    if (frame !== null) calls.push({ frame, frameRate });
  }
  return calls;
}

/** The cue as it would be with all its triggers. */
function switchedOn(cue: Cue): Cue {
  const on = Object.fromEntries(TRIGGER_SWITCHES.map((trigger) => [trigger, true]));
  return { ...cue, startRules: { ...cue.startRules, ...on } };
}

/** On which frame timecode of this rate starts the cue; null when it doesn't. */
export function getTimecodeTriggerFrame(
  { type, startRules: rules = {} }: Cue,
  frameRate: TimecodeFrameRate,
): number | null {
  // Timecode doesn't start other timecode.
  if (!rules.timecodeTriggerEnabled || type === 'Timecode') return null;
  const label = normalizeTimecodeValue(rules.timecodeTriggerValue, frameRate, '');
  return label ? parseTimecodeToFrameNumber(label, frameRate) : null;
}

function keyOf(call: Call): string {
  if ('number' in call) return `number ${withPlainDigits(call.number).trim().toLowerCase()}`;
  if ('oscAddress' in call) return `osc ${call.oscAddress}`;
  if ('hotKey' in call) return `key ${call.hotKey}`;
  if ('timeOfDay' in call) return `time ${call.weekday} ${call.timeOfDay}`;
  if ('frame' in call) {
    const { nominalFps, dropFrame } = getTimecodeRateInfo(call.frameRate);
    return `frame ${nominalFps} ${dropFrame} ${call.frame}`;
  }
  return `midi ${call.type} ${call.channel} ${call.note} ${call.midiProfileId}`;
}
