/*
 * Offers one tick box that switches the loop of Audio and Video cues, writing its three loop
 * properties together.
 */
import { cueLoopIsEnabled, ensureCueLoopDefaults } from '../../show-model';
import { boxField, type Field } from '../editing/field';

export const cueEditorFields: readonly Field[] = [
  boxField({
    id: 'propCueLoopEnabled',
    types: ['Audio', 'Video'],
    several: true,
    show: cueLoopIsEnabled,
    // Spreading false adds nothing, so the defaults come along only when switching on.
    enter: (cue, isOn) => ({
      loopEnabled: isOn,
      loop: isOn,
      loopMode: isOn ? 'Infinite' : 'Off',
      ...(isOn && ensureCueLoopDefaults(cue)),
    }),
  }),
];
