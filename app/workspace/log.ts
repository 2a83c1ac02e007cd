import type { Clock } from '../morvane-core/clock';
import { oncePerFrame } from '../page/once-per-frame';
import type { Log, Needs } from './services';

/** The page keeps so many lines of a long evening. */
const MOST_LINES = 2000;

/** The browser scrolls by whole pixels, and the heights of lines are none. */
const NEAR_PX = 4;

export function createLog(services: Needs<'clock' | 'settings'>): Log {
  const panel = globalThis.document?.getElementById('drawer');
  const showNewest = panel && followEnd(panel, services.clock);

  /** Those since the last other line. */
  const refusals = new Set<string>();

  return (message, kind) => {
    if (kind !== 'refusal') refusals.clear();
    else if (refusals.has(message)) return;
    else refusals.add(message);
    const line = `[${services.clock.date().toLocaleTimeString()}] ${message}`;
    if (!panel) {
      console.log(line);
    } else {
      const row = document.createElement('div');
      row.textContent = line;
      row.dataset.i18nIgnore = '';
      panel.append(row);
      if (panel.childElementCount > MOST_LINES) panel.firstElementChild?.remove();
      showNewest?.();
    }
    const { debugMessages } = services.settings.document.advanced.developer;
    if (debugMessages) console.debug('[Tavolen]', message);
  };
}

/** Answers what brings the newest line in sight, unless the operator has scrolled up to read. */
function followEnd(panel: HTMLElement, clock: Clock): () => void {
  /** The newest line when the panel was scrolled to its end. */
  let shown: Element | null = null;
  let top = 0;
  let isRead = false;

  // Scrolling has the whole page laid out. GO has no time for that, so it waits for the next
  // drawing.
  const scrollSoon = oncePerFrame(clock, () => {
    if (isRead || panel.clientHeight === 0) return;
    panel.scrollTop = panel.scrollHeight;
    shown = panel.lastElementChild;
  });

  panel.addEventListener('scroll', () => {
    const goesUp = panel.scrollTop < top;
    top = panel.scrollTop;
    // Further lines may have come since the panel was scrolled to its end.
    const line = isRead ? panel.lastElementChild : shown;
    const end = panel.getBoundingClientRect().bottom + NEAR_PX;
    if (!line || line.getBoundingClientRect().bottom <= end) {
      isRead = false;
      shown = line;
    } else if (goesUp) {
      // While the panel shrinks, its end goes out of sight as well.
      isRead = true;
    }
  });
  // The newest line stays in sight when the panel shrinks.
  new ResizeObserver(scrollSoon).observe(panel);
  return scrollSoon;
}
