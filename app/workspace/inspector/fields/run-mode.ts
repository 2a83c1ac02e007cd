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
    several: 'Bulk edit groupPlaybackMode',
    stored: 'leaving',
    show: getGroupPlaybackMode,
    enter: (_cue, mode) => ({
      groupPlaybackMode: getGroupPlaybackMode({ groupPlaybackMode: mode }),
    }),
  }),
  textField({
    id: 'propGroupLoopEnabled',
    types: GROUP,
    several: 'Bulk edit group loop',
    stored: 'leaving',
    show: (cue) => (groupLoopIsOn(cue) ? 'On' : 'Off'),
    enter: (cue, text) => ({
      groupLoopEnabled: text === 'On',
      groupLoopCount: getGroupLoopCount(cue),
      groupLoopMode: text === 'On' ? 'Count' : 'Off',
    }),
  }),
  textField({
    id: 'propGroupLoopCount',
    types: GROUP,
    several: 'Bulk edit group loop count',
    stored: 'leaving',
    isLocked: (cue) => !groupLoopIsOn(cue),
    show: (cue) => displayLoopCountValue(getGroupLoopCount(cue)),
    enter(_cue, text) {
      const groupLoopCount = parseLoopCountInput(text);
      return { groupLoopCount, groupLoopMode: groupLoopCount === 0 ? 'Infinite' : 'Count' };
    },
  }),
];
