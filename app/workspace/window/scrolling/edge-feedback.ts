import type { Clock } from '../../../morvane-core/clock';

const PANELS = '.cue-list-table-scroll, .active-cues-list, .tab-content, .cue-notes';

/** While the operator drags or moves one of these, the page must not move. */
const BUSY = '.dragging-row, .is-dragging, body.dragging-media-files, input[type="range"]:focus';

const BACK_MS = 160;

/** Nudges what a panel shows when the wheel turns on at its end, so that the end can be felt. */
export function initMorvaneElasticEdgeFeedback(clock: Clock): void {
  const isCalm = matchMedia('(prefers-reduced-motion: reduce)');
  for (const panel of document.querySelectorAll(PANELS)) {
    const [content] = panel.children;
    if (!(content instanceof HTMLElement) || panel.children.length > 1) continue;
    content.classList.add('morvane-elastic-inner');
    let cancel = () => {};
    const nudge = (event: WheelEvent) => {
      const { deltaY, shiftKey } = event;
      // With Shift, the wheel scrolls sideways.
      if (deltaY === 0 || shiftKey || isCalm.matches || document.querySelector(BUSY)) return;
      if (scrolls(panel, event)) return;
      const shift = Math.max(-6, Math.min(-deltaY * 0.035, 6));
      content.style.transform = `translateY(${shift}px)`;
      cancel();
      cancel = clock.after(BACK_MS, () => content.style.removeProperty('transform'));
    };
    panel.addEventListener('wheel', (event) => nudge(event as WheelEvent), { passive: true });
  }
}

/** Whether this turn moves the panel, or something in it under the pointer. */
function scrolls(panel: Element, { target, deltaY }: WheelEvent): boolean {
  let element = target;
  while (element instanceof Element && panel.contains(element)) {
    if (canScroll(element, deltaY)) return true;
    element = element.parentElement;
  }
  return false;
}

function canScroll(element: Element, deltaY: number): boolean {
  const { scrollTop, clientHeight, scrollHeight } = element;
  const isAtEnd = deltaY < 0 ? scrollTop <= 0 : scrollTop + clientHeight >= scrollHeight - 1;
  return !isAtEnd && /auto|scroll/.test(getComputedStyle(element).overflowY);
}
