import type { Needs } from '../../services';
import type { Cue } from '../../show-model';

/** Starts what listened, each in its own list. What the operator sees and has selected stays. */
export function startCues({ playback }: Needs<'playback'>, cues: readonly Cue[]): void {
  for (const cue of cues) playback.playCue(cue, { suppressSelectionAdvance: true });
}
