import path from 'node:path';
import type { Events, PageKind, PageLoad } from '../../bridge/operations';
import type { Admission, BridgeServer } from '../../bridge/server';
import type { Desktop, DesktopWindow, WindowOptions } from '../../platform/platform';

/** A window with one of our pages, which reaches the main process through the bridge. */
export interface PageWindow {
  readonly window: DesktopWindow;
  /** False after a crash, until the page is loaded again. */
  hasPage(): boolean;
  /** Sends an event to the page that the window shows now; false when it can't hear it. */
  push<E extends keyof Events>(event: E, payload: Events[E]): boolean;
}

export interface PageWindowNeeds {
  /** The application's own folder. */
  appFolder: string;
  desktop: Desktop;
  bridge(): BridgeServer;
  /** The page's window closed, it crashed or loads anew: what it held can be released. */
  onPageGone(page: PageLoad): void;
}

/**
 * Opens a window with the page that `options` name, counted from the application's folder. Each
 * load of it gets its own way through the bridge, which ends with that load.
 */
export async function openPageWindow(
  needs: PageWindowNeeds,
  kind: PageKind,
  options: Omit<WindowOptions, 'beforePage'>,
): Promise<PageWindow> {
  let admission: Admission | null = null;

  function pageGone(): void {
    if (!admission) return;
    const { page, revoke } = admission;
    admission = null;
    revoke();
    needs.onPageGone(page);
  }

  const window = await needs.desktop.createWindow({
    ...options,
    page: path.join(needs.appFolder, options.page),
    beforePage() {
      pageGone();
      admission = needs.bridge().admit(kind);
      return admission.script;
    },
  });
  window.onPageGone(pageGone);

  return {
    window,
    hasPage: () => admission !== null,
    push: (event, payload) =>
      admission !== null && needs.bridge().push(admission.page, event, payload),
  };
}
