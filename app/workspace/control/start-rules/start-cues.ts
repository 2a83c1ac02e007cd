import type { Needs } from '../../services';
import type { Cue } from '../../show-model';

/** Starts cues from outside, in whichever list they stand. The visible list and its selection stay. */
export function startCues({ playback }: Needs<'playback'>, cues: readonly Cue[]): void {
  for (const cue of cues) playback.playCue(cue, { suppressSelectionAdvance: true });
}
