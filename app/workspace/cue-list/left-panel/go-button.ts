import { findElement } from '../../../page/find-element';
import { oncePerFrame } from '../../../page/once-per-frame';
import type { Needs } from '../../services';

/**
 * Marks the GO button as unavailable while nothing would play. It can be pressed all the same, and
 * the log then says why nothing plays.
 */
export function followGoButtonAvailability({
  show,
  playback,
  clock,
}: Needs<'show' | 'playback' | 'clock'>): void {
  const button = findElement('goBtn');
  const drawSoon = oncePerFrame(clock, () => {
    const isAvailable = playback.canGo();
    button.classList.toggle('is-unavailable', !isAvailable);
    button.ariaDisabled = isAvailable ? null : 'true';
  });
  show.onChange(drawSoon);
  playback.onChange(drawSoon);
  drawSoon();
}
