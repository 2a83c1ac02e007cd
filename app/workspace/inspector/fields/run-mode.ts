/*
 * Describes how a Group cue plays, whether it loops and how often. The loop lives in three
 * properties that have to agree: the switch writes all of them, and the count writes itself and
 * the mode.
 */
import {
  displayLoopCountValue,
  getGroupLoopCount,
  getGroupPlaybackMode,
  groupLoopIsOn,
  parseLoopCountInput,
} from '../../show-model';
import { type Field, textField } from '../editing/field';

const GROUP = ['Group'] as const;

export const runModeFields: readonly Field[] = [
  textField({
    id: 'propGroupPlaybackMode',
    types: GROUP,
    several: true,
    stored: 'leaving',
    show: getGroupPlaybackMode,
    // The entry goes through the same function that show uses, so only a mode that it returns is
    // stored.
    enter: (_cue, mode) => ({
      groupPlaybackMode: getGroupPlaybackMode({ groupPlaybackMode: mode }),
    }),
  }),
  textField({
    id: 'propGroupLoopEnabled',
    types: GROUP,
    several: true,
    stored: 'leaving',
    show: (cue) => (groupLoopIsOn(cue) ? 'On' : 'Off'),
    // A loop that is switched on has no end until a count is typed.
    enter: (cue, text) =>
      text === 'On'
        ? { groupLoopEnabled: true, groupLoopCount: 0, groupLoopMode: 'Infinite' }
        : {
            groupLoopEnabled: false,
            groupLoopCount: getGroupLoopCount(cue),
            groupLoopMode: 'Off',
          },
  }),
  textField({
    id: 'propGroupLoopCount',
    types: GROUP,
    several: true,
    stored: 'leaving',
    // One selected group whose loop is off locks the count for all.
    isLocked: (cue) => !groupLoopIsOn(cue),
    show: (cue) => displayLoopCountValue(getGroupLoopCount(cue)),
    enter(_cue, text) {
      const groupLoopCount = parseLoopCountInput(text);
      if (groupLoopCount === undefined) return undefined;
      // A count of 0 means without end: 0 gives 'Infinite', 3 gives 'Count'.
      return { groupLoopCount, groupLoopMode: groupLoopCount === 0 ? 'Infinite' : 'Count' };
    },
  }),
];
