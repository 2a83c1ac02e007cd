import type { Needs } from './services';

/** Writes a line for the operator, with the time, into the log panel. Never throws. */
export type Log = (message: string) => void;

/** What a long evening keeps in the page. */
const MOST_LINES = 2000;

export function createLog(services: Needs<'clock' | 'settings'>): Log {
  return (message) => {
    const line = `[${services.clock.date().toLocaleTimeString()}] ${message}`;
    const panel = globalThis.document?.getElementById('drawer');
    if (!panel) {
      console.log(line);
    } else {
      const row = document.createElement('div');
      row.textContent = line;
      row.dataset.i18nIgnore = '';
      panel.append(row);
      if (panel.childElementCount > MOST_LINES) panel.firstElementChild?.remove();
      panel.scrollTop = panel.scrollHeight;
    }
    if (services.settings.flags.debugMessages) console.debug('[Tavolen]', message);
  };
}
