/** Which messages of a MIDI control are presses: a pedal that sends its whole way is pressed once. */
import type { MidiMessage } from '../../bridge/requests/midi';
import type { Clock } from '../clock';
import { controlKeyOf, type MidiControlMessage, readControl } from './read-control';

/** What a control has sent so far. */
interface ControlState {
  /** The last value, when it came, and whether it was a press. */
  value: number;
  at: number;
  isPress: boolean;
  pressedAt: number;
  /** Where the control stands still, but for a flicker, and since when. */
  place: number;
  since: number;
  /** The highest value since the last press began. */
  reached: number;
  /** Where the control stands when it isn't pressed, which isn't 0 for each pedal; else infinite. */
  rest: number;
  /** The control sends this value alone, such as a button that has only 127. */
  isSteady: boolean;
}

/** Nothing acts twice in this time, and a control that sends nothing for so long stands still. */
const REST_MS = 120;
/** A worn pedal that stands still may send one value and the next in turn. */
const FLICKER = 2;

const UNHEARD: ControlState = {
  value: 0,
  at: Number.NEGATIVE_INFINITY,
  isPress: false,
  pressedAt: Number.NEGATIVE_INFINITY,
  place: 0,
  since: Number.NEGATIVE_INFINITY,
  reached: 0,
  rest: Number.POSITIVE_INFINITY,
  isSteady: false,
};

/** What becomes of a control's state by its next message. */
function hearControl(
  before: ControlState = UNHEARD,
  { type, value }: Pick<MidiControlMessage, 'type' | 'value'>,
  now: number,
): ControlState {
  const isSilent = now - before.at >= REST_MS;
  const { place, since } = isSilent ? { place: before.value, since: before.at } : before;
  const isLetUp = now - since >= REST_MS && place < before.reached / 2;
  const rest = before.value === 0 ? 0 : isLetUp ? place : before.rest;
  const begins = type === 'note' || leavesRest(before, value, rest);
  const isPress = begins && now - before.pressedAt >= REST_MS;
  return {
    value,
    at: now,
    isPress,
    pressedAt: isPress ? now : before.pressedAt,
    ...(Math.abs(value - place) > FLICKER ? { place: value, since: now } : { place, since }),
    reached: begins ? value : Math.max(before.reached, value),
    rest: begins ? Number.POSITIVE_INFINITY : rest,
    // A wheel sends another value when it is turned back. It acts again once a value has come
    // twice.
    isSteady: begins || (value === before.value && (before.isSteady || isSilent)),
  };
}

function leavesRest(
  { value: last, reached, isSteady }: ControlState,
  value: number,
  rest: number,
): boolean {
  // A pedal that is held sends its highest value again as it is let up.
  if (value === last) return isSteady && value > 0;
  // Some buttons and wheels have no higher values than these.
  return value > rest + (reached > FLICKER ? FLICKER : 0);
}

/** Returns a function that answers the note or controller that a message presses, if any. */
export function createPressReader(
  clock: Pick<Clock, 'now'>,
): (message: MidiMessage) => MidiControlMessage | undefined {
  const states = new Map<string, ControlState>();
  return (message) => {
    const heard = readControl(message);
    if (!heard) return undefined;
    const control = controlKeyOf(heard);
    const state = hearControl(states.get(control), heard, clock.now());
    states.set(control, state);
    return state.isPress ? heard : undefined;
  };
}
