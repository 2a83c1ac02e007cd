import type { Clock } from '../../../morvane-core/clock';

const PANELS =
  '.cue-list-area, #activeCuesList, .inspector-content, .properties-tabs.vertical-tabs, #drawer';
const SHOWN_MS = 1000;

/**
 * Marks panels while they are scrolled or the pointer comes and goes; the styles show their bars.
 */
export function setupAutoHideScrollbars(clock: Clock): void {
  for (const panel of document.querySelectorAll(PANELS)) {
    let cancel = () => {};
    const show = () => {
      cancel();
      panel.classList.add('scrolling');
      cancel = clock.after(SHOWN_MS, () => panel.classList.remove('scrolling'));
    };
    for (const type of ['scroll', 'pointerenter', 'pointerleave']) {
      // What scrolls may lie inside the panel. Such events don't rise to the panel, but can be
      // heard on their way down.
      panel.addEventListener(type, show, { capture: type === 'scroll', passive: true });
    }
  }
}
