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
    const nudge = ({ deltaY }: WheelEvent) => {
      const { scrollTop, clientHeight, scrollHeight } = panel;
      const isAtEnd =
        deltaY < 0 ? scrollTop <= 0 : deltaY > 0 && scrollTop + clientHeight >= scrollHeight - 1;
      if (!isAtEnd || isCalm.matches || document.querySelector(BUSY)) return;
      const shift = Math.max(-6, Math.min(-deltaY * 0.035, 6));
      content.style.transform = `translateY(${shift}px)`;
      cancel();
      cancel = clock.after(BACK_MS, () => content.style.removeProperty('transform'));
    };
    panel.addEventListener('wheel', (event) => nudge(event as WheelEvent), { passive: true });
  }
}
