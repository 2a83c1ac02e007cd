import { TRIGGER_SWITCHES } from '../../../morvane-core/control/start-rules';
import { countText, numbersText } from '../../count-text';
import type { Needs } from '../../services';
import { copyCues } from '../cue/copy-cue';
import type { Cue } from '../cue/cue';
import { getNumbersOfCopies } from '../lists/numbering';

/**
 * Copies of cues that stay in the show. They keep their triggers, but switched off: at its time of day
 * a song would start twice.
 */
export function copyWithin(
  { show, log }: Needs<'show' | 'log'>,
  cues: readonly Cue[],
  numbers: readonly string[] = getNumbersOfCopies(cues, show.lists),
): Cue[] {
  const copies = copyCues(cues, numbers);
  const quiet = copies.map(switchOffTriggers);
  const changed = quiet.filter((cue, at) => cue !== copies[at]);
  if (changed.length > 0) {
    log(
      `Triggers are switched off in ${countText(changed.length, 'copied cue')}, since the originals still have them: ${numbersText(changed)}`,
    );
  }
  return quiet;
}

/** An OSC address that follows the number of its cue is the copy's own, and stays on. */
function switchOffTriggers(cue: Cue): Cue {
  const { startRules = {} } = cue;
  const isOwn = (trigger: string) => trigger === 'oscTriggerEnabled' && startRules.oscAddressAuto;
  const shared = TRIGGER_SWITCHES.filter((trigger) => startRules[trigger] && !isOwn(trigger));
  if (shared.length === 0) return cue;
  const off = Object.fromEntries(shared.map((trigger) => [trigger, false]));
  return { ...cue, startRules: { ...startRules, ...off } };
}
