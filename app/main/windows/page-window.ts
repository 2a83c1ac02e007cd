import path from 'node:path';
import type { Events, PageKind, PageLoad } from '../../bridge/operations';
import type { Admission, BridgeServer } from '../../bridge/server';
import type {
  Desktop,
  DesktopWindow,
  OutputWindow,
  OutputWindowOptions,
  WindowOptions,
} from '../../platform/platform';

/** A window with one of our pages, which reaches the main process through the bridge. */
export interface PageWindow<Window = DesktopWindow> {
  readonly window: Window;
  /** Whether it is this load of a page that the window shows now. */
  shows(page: PageLoad): boolean;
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
  /** Has pages offer what isn't ready for a show yet. Tests alone ask for it. */
  preRelease?: boolean;
  /** The page's window closed, it crashed or loads anew: what it held can be released. */
  onPageGone(page: PageLoad): void;
}

/**
 * Opens a window with the page that `options` name, counted from the application's folder. Each
 * load of it gets its own way through the bridge, which ends with that load.
 */
export function openPageWindow(
  needs: PageWindowNeeds,
  kind: PageKind,
  options: Omit<WindowOptions, 'beforePage'>,
): Promise<PageWindow> {
  const page = path.join(needs.appFolder, options.page);
  return connectPage(needs, kind, (beforePage) =>
    needs.desktop.createWindow({ ...options, page, beforePage }),
  );
}

/** The same for a video output. */
export function openOutputPage(
  needs: PageWindowNeeds,
  options: Omit<OutputWindowOptions, 'beforePage' | 'page'>,
): Promise<PageWindow<OutputWindow>> {
  const page = path.join(needs.appFolder, 'video-output/video-output.html');
  return connectPage(needs, 'output', (beforePage) =>
    needs.desktop.createOutputWindow({ ...options, page, beforePage }),
  );
}

async function connectPage<Window extends Pick<DesktopWindow, 'onPageGone' | 'handText'>>(
  needs: Pick<PageWindowNeeds, 'bridge' | 'onPageGone' | 'preRelease'>,
  kind: PageKind,
  open: (beforePage: () => string) => Promise<Window>,
): Promise<PageWindow<Window>> {
  let admission: Admission | null = null;
  let shown: Window | null = null;

  function pageGone(): void {
    if (!admission) return;
    const { page, revoke } = admission;
    admission = null;
    revoke();
    needs.onPageGone(page);
  }

  const window = await open(() => {
    pageGone();
    admission = needs.bridge().admit(kind, (anew) => shown?.handText(anew));
    const { script } = admission;
    return needs.preRelease
      ? `(...given) => { globalThis.tavolenPreRelease = true; (${script})(...given); }`
      : script;
  });
  shown = window;
  window.onPageGone(pageGone);

  return {
    window,
    shows: (page) => admission?.page === page,
    hasPage: () => admission !== null,
    push: (event, payload) =>
      admission !== null && needs.bridge().push(admission.page, event, payload),
  };
}
