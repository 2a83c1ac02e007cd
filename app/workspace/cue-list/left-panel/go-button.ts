import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';
import { getGoCue, isPlayableCue } from '../../show-model';

/** Whether GO would play something. */
export function isGoButtonAvailable({ show }: Needs<'show'>): boolean {
  const next = getGoCue(show.visible);
  return next !== null && isPlayableCue(next);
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
