import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';

/**
 * Starts cues by their rules, in whichever list they stand. The visible list and its selection stay.
 * `startedBy`: the running timecode that the rules wait for.
 */
export function startCues(
  { playback }: Needs<'playback'>,
  cues: readonly Cue[],
  startedBy?: ActiveCue,
): void {
  for (const cue of cues) playback.playCue(cue, { suppressSelectionAdvance: true, startedBy });
}
