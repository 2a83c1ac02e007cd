import type { GoOptions } from '../../playback';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';

/**
 * Starts cues by their rules, in whichever list they stand. The visible list and its selection stay.
 * `how`: whether somebody called them, or the running timecode that they wait for.
 */
export function startCues(
  { playback }: Needs<'playback'>,
  cues: readonly Cue[],
  how: Pick<GoOptions, 'triggerSource' | 'startedBy'> = {},
): void {
  for (const cue of cues) playback.playCue(cue, { ...how, suppressSelectionAdvance: true });
}
