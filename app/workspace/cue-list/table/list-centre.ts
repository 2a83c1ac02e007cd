import type { Clock } from '../../../morvane-core/clock';
import { findElement } from '../../../page/find-element';
import { oncePerFrame } from '../../../page/once-per-frame';

/**
 * Publishes where the middle of the cue list is, as a variable for styles. Those of this page do
 * without it.
 */
export function startMainCuelistCenterSync(clock: Clock): void {
  const area = findElement('cueListArea');
  const publish = oncePerFrame(clock, () => {
    const { left, width } = area.getBoundingClientRect();
    if (width <= 0) return;
    const centre = `${(left + width / 2).toFixed(2)}px`;
    document.documentElement.style.setProperty('--morvane-main-cuelist-center-x', centre);
  });
  window.addEventListener('resize', publish);
  new ResizeObserver(publish).observe(area);
  // The list may also move without becoming wider, when the mode changes.
  new MutationObserver(publish).observe(document.body, { attributeFilter: ['class'] });
  publish();
}
