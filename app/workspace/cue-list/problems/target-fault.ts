import type { Needs } from '../../services';
import { type Cue, isPlayableCue } from '../../show-model';
import type { CueWarning } from './warnings';

/**
 * Answers why a control cue does nothing; empty when it can act. A Play cue needs a target that can
 * play: `warningsOf` says what keeps it from that.
 */
export function createTargetFaults(
  { playback }: Needs<'playback'>,
  warningsOf: (cue: Cue) => readonly CueWarning[],
): (cue: Cue) => string {
  /** The Play cues whose targets are looked at. They may start each other in a circle. */
  const asking = new Set<Cue>();

  function getPlayFault(cue: Cue): string {
    if (!isPlayableCue(cue)) return 'It is disabled';
    if (asking.has(cue)) return 'It plays this cue again';
    // The target's own key isn't what starts it here.
    return warningsOf(cue).find(({ code }) => code !== 'hot_key')?.message ?? '';
  }

  return (cue) => {
    const target = playback.resolveActionTarget(cue);
    const shown = playback.getCueListActionDisplay(cue);
    if (target.status !== 'ok') return `Action: ${shown}`;
    if (cue.type !== 'Play') return '';
    asking.add(cue);
    const fault = getPlayFault(target.cue);
    asking.delete(cue);
    return fault && `${shown} can’t play: ${fault}`;
  };
}
