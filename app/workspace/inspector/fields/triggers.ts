import {
  automationClockFrom24Hour,
  automationClockTo24Hour,
  type ClockPeriod,
  getShownClockPeriod,
  moveClockIntoPeriod,
  normalizeAutomationClockPeriod,
} from '../../../morvane-core/control/clock-time';
import { NO_KEY } from '../../../morvane-core/control/key-holder';
import {
  getAutomationOscAddress,
  getDefaultAutomationOscMessage,
} from '../../../morvane-core/control/start-rules';
import { normalizeTimecodeValue } from '../../../morvane-core/control/timecode';
import type { Cue, CueFields } from '../../show-model';
import { boxField, type Choice, type Field, textField } from '../editing/field';

/** What starts a cue besides GO. A trigger that is switched on brings along what its row shows. */

type Rules = NonNullable<Cue['startRules']>;
type Switch = {
  [Name in keyof Rules]-?: Rules[Name] extends boolean | undefined ? Name : never;
}[keyof Rules];

const days = { mon: false, tue: false, wed: false, thu: false, fri: false, sat: false, sun: false };
const everyDay = { mon: true, tue: true, wed: true, thu: true, fri: true, sat: true, sun: true };
const NOON = '12:00:00';

/** The days that are ticked; all when none is, or the time would never come. */
function clockDaysOf({ startRules }: Cue): Rules['clockDays'] {
  const { clockDays = days } = startRules ?? {};
  const isAnyTicked = Object.values(clockDays).some(Boolean);
  return isAnyTicked ? clockDays : everyDay;
}

const clockTimeOf = ({ startRules }: Cue) =>
  automationClockTo24Hour(startRules?.clockTriggerTime ?? '') ?? NOON;
const timecodeOf = ({ startRules }: Cue) => startRules?.timecodeTriggerValue || '00:00:00:00';
const periodOf = (cue: Cue): ClockPeriod =>
  getShownClockPeriod(clockTimeOf(cue), cue.startRules?.clockTriggerPeriod);

function withRules(cue: Cue, rules: Rules): CueFields {
  return { startRules: { ...cue.startRules, ...rules } };
}

function switchField(id: IdInHtml, name: Switch, shown: (cue: Cue) => Rules = () => ({})): Field {
  return boxField({
    id,
    types: 'played',
    several: true,
    show: ({ startRules }) => startRules?.[name] === true,
    enter: (cue, isOn) => withRules(cue, { ...(isOn && shown(cue)), [name]: isOn }),
  });
}

const dayFields = (['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'] as const).map((name) => {
  const day = name.toLowerCase() as Lowercase<typeof name>;
  return boxField({
    id: `propClockDay${name}`,
    types: 'played',
    several: true,
    show: ({ startRules }) => startRules?.clockDays?.[day] === true,
    enter: (cue, isOn) =>
      withRules(cue, { clockDays: { ...days, ...cue.startRules?.clockDays, [day]: isOn } }),
  });
});

/**
 * A time of day, shown and read in this period. Where several cues differ in theirs, none is shown
 * beside the time, and 18:30 has to be the same for all.
 */
function clockTimeField(period: ClockPeriod): Field {
  return textField({
    id: 'propClockTriggerTime',
    types: 'played',
    several: true,
    stored: 'leaving',
    among: (cues) => clockTimeField(sharedPeriodOf(cues) ?? '24h'),
    show: (cue) => automationClockFrom24Hour(clockTimeOf(cue), period),
    enter(cue, text) {
      const clockTriggerTime = automationClockTo24Hour(text, period);
      return clockTriggerTime ? withRules(cue, { clockTriggerTime }) : undefined;
    },
  });
}

function sharedPeriodOf(cues: readonly Cue[]): ClockPeriod | undefined {
  const [period, ...others] = new Set(cues.map(periodOf));
  return others.length === 0 ? period : undefined;
}

/** The cue's hot key. Only the buttons "Capture" and "Clear" write it. */
export const hotKeyField = textField({
  id: 'propHotCueKey',
  types: 'played',
  several: true,
  stored: 'leaving',
  show: ({ startRules }) => startRules?.hotCueKey || NO_KEY,
  enter: (cue, hotCueKey) => withRules(cue, { hotCueKey }),
});

/** `getProfileChoices` offers the MIDI profiles through which a cue can listen. */
export function createTriggerFields(
  getProfileChoices: (selected: string) => readonly Choice[],
): readonly Field[] {
  return [
    switchField('propHotCueEnabled', 'hotCueEnabled'),
    hotKeyField,

    switchField('propClockTriggerEnabled', 'clockTriggerEnabled', (cue) => ({
      clockTriggerTime: clockTimeOf(cue),
      clockDays: clockDaysOf(cue),
    })),
    clockTimeField('24h'),
    textField({
      id: 'propClockTriggerPeriod',
      types: 'played',
      several: true,
      stored: 'leaving',
      show: periodOf,
      enter(cue, text) {
        const clockTriggerPeriod = normalizeAutomationClockPeriod(text);
        const clockTriggerTime = moveClockIntoPeriod(clockTimeOf(cue), clockTriggerPeriod);
        return withRules(cue, { clockTriggerPeriod, clockTriggerTime });
      },
    }),
    ...dayFields,

    switchField('propTimecodeTriggerEnabled', 'timecodeTriggerEnabled', (cue) => ({
      timecodeTriggerValue: timecodeOf(cue),
    })),
    textField({
      id: 'propTimecodeTriggerValue',
      types: 'played',
      several: true,
      stored: 'leaving',
      show: timecodeOf,
      enter(cue, text) {
        // The frame rate of the timecode that will run isn't known, so up to 30 frames a second are
        // taken.
        const timecodeTriggerValue = normalizeTimecodeValue(text, '30', '');
        return timecodeTriggerValue ? withRules(cue, { timecodeTriggerValue }) : undefined;
      },
    }),

    switchField('propMidiTriggerEnabled', 'midiTriggerEnabled'),
    textField({
      id: 'propMidiProfile',
      types: 'played',
      several: true,
      stored: 'leaving',
      show: ({ startRules }) => startRules?.midiProfileId ?? '',
      enter: (cue, midiProfileId) => withRules(cue, { midiProfileId }),
      choices: (cue) => getProfileChoices(cue?.startRules?.midiProfileId ?? ''),
    }),

    switchField('propOscTriggerEnabled', 'oscTriggerEnabled', (cue) => ({
      oscAddress: getAutomationOscAddress(cue),
    })),
    textField({
      id: 'propOscAddress',
      types: 'played',
      several: true,
      stored: 'typing',
      show: getAutomationOscAddress,
      // An emptied field brings back the standard address, which follows the cue's number.
      enter: (cue, text) =>
        withRules(cue, {
          oscAddress: text.trim() ? text : getDefaultAutomationOscMessage(cue.number),
          oscAddressAuto: !text.trim(),
        }),
    }),
  ];
}
