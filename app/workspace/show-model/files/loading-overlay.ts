import { fileNameOf } from '../../../morvane-core/file-address';
import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';

/**
 * The browser draws nothing while the window is minimised, so this is the longest wait for a
 * drawing.
 */
const LONGEST_WAIT_MS = 100;

let lastShown = 0;

/** Covers the page while the open show is replaced or closed. Returns the end of it. */
export async function showProjectLoadingOverlay(
  services: Needs<'clock'>,
  path: string | null,
  title = 'Opening Project…',
): Promise<() => void> {
  if (!globalThis.document) return () => {};
  const overlay = findElement('projectLoadingOverlay');
  lastShown += 1;
  const own = lastShown;
  findElement('projectLoadingTitle').textContent = title;
  findElement('projectLoadingName').textContent = fileNameOf(path ?? '');
  const cover = (isShown: boolean) => {
    overlay.hidden = !isShown;
    document.body.classList.toggle('project-loading-active', isShown);
    document.body.ariaBusy = isShown ? 'true' : null;
  };
  cover(true);
  await nextVisualFrame(services);
  return () => {
    if (own === lastShown) cover(false);
  };
}

/**
 * Resolves when what the page shows now can be seen. To be waited for before work that holds the
 * page up.
 */
function nextVisualFrame({ clock }: Needs<'clock'>): Promise<void> {
  return new Promise((resolve) => {
    const stopWaiting = clock.after(LONGEST_WAIT_MS, resolve);
    clock.frame(() =>
      clock.frame(() => {
        stopWaiting();
        resolve();
      }),
    );
  });
}
