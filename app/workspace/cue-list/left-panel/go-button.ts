import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';
import { isPlayableCue } from '../../show-model';

/** Whether GO would play something: the current cue, or the first one when none is selected. */
export function isGoButtonAvailable({ show }: Needs<'show'>): boolean {
  const { cues, selection } = show.active;
  const next = selection.current ?? cues[0];
  return next !== undefined && isPlayableCue(next);
}

/**
 * Marks the GO button as unavailable when nothing would play. It can be pressed all the same, and
 * the log then says why nothing plays.
 */
export function followGoButtonAvailability(services: Needs<'show'>): void {
  const button = findElement('goBtn');
  const draw = () => {
    const isAvailable = isGoButtonAvailable(services);
    button.classList.toggle('is-unavailable', !isAvailable);
    button.ariaDisabled = isAvailable ? null : 'true';
  };
  services.show.onChange(draw);
  draw();
}
