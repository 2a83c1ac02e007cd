import { countText, numbersText } from '../../count-text';
import type { Needs } from '../../services';
import type { Cue } from '../cue/cue';

/**
 * Says which cues have triggers of these ones switched off, as copies do, when nothing starts by them
 * any more. What was cut has them again once it is pasted.
 */
export function tellLostTriggers(
  { control, log }: Needs<'control' | 'log'>,
  how: 'deleted' | 'cut',
  gone: readonly Cue[],
): void {
  const cues = control.findSwitchedOff(gone);
  if (cues.length === 0) return;
  const lost = {
    deleted: 'Triggers of what was deleted start nothing now',
    cut: 'Triggers of what was cut start nothing until it is pasted',
  };
  const off = `${countText(cues.length, 'cue')}: ${numbersText(cues)}`;
  log(`${lost[how]}. They are switched off in ${off}`);
}
