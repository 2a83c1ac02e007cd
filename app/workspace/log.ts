import { oncePerFrame } from '../page/once-per-frame';
import type { Log, Needs } from './services';

/** The page keeps so many lines of a long evening. */
const MOST_LINES = 2000;

const findPanel = () => globalThis.document?.getElementById('drawer');

export function createLog(services: Needs<'clock' | 'settings'>): Log {
  // Scrolling has the whole page laid out. GO has no time for that, so it waits for the next
  // drawing.
  const scrollSoon = oncePerFrame(services.clock, () => {
    const panel = findPanel();
    if (panel) panel.scrollTop = panel.scrollHeight;
  });

  // The newest line stays in sight when the panel shrinks.
  const drawer = findPanel();
  if (drawer) new ResizeObserver(scrollSoon).observe(drawer);

  /** Those since the last other line. */
  const refusals = new Set<string>();

  return (message, kind) => {
    if (kind !== 'refusal') refusals.clear();
    else if (refusals.has(message)) return;
    else refusals.add(message);
    const line = `[${services.clock.date().toLocaleTimeString()}] ${message}`;
    const panel = findPanel();
    if (!panel) {
      console.log(line);
    } else {
      const row = document.createElement('div');
      row.textContent = line;
      row.dataset.i18nIgnore = '';
      panel.append(row);
      if (panel.childElementCount > MOST_LINES) panel.firstElementChild?.remove();
      scrollSoon();
    }
    const { debugMessages } = services.settings.document.advanced.developer;
    if (debugMessages) console.debug('[Tavolen]', message);
  };
}
