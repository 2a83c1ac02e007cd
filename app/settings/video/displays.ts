/*
 * Holds the list of connected displays and marks the outputs by whether theirs is among them. A
 * scan asks the bridge, keeps the answer and marks the outputs before it calls `onFound` and
 * `redraw`, so both see the new state. Until a first answer has come, the marks stay as they are.
 */
import type { WorkingCopy } from '../working-copy';
import { applyVideoDisplayStatus, type DisplayCatalog } from './display-options';

/** The connected displays, and whether those of the outputs are among them. */
export interface Displays {
  readonly catalog: DisplayCatalog;
  /** Looks anew. Whoever asks meanwhile gets the same answer. */
  scan(): Promise<void>;
  /** Tells the outputs, unless nobody has looked yet. */
  applyStatuses(): void;
}

export function createDisplays(
  bridge: Pick<PageBridge, 'getVideoDisplays'>,
  copy: WorkingCopy,
  redraw: () => void,
  onFound: () => void,
): Displays {
  let catalog: DisplayCatalog = { displays: [], isScanning: false };
  let scanning: Promise<void> | null = null;
  let isKnown = false;

  function applyStatuses(): void {
    if (!isKnown) return;
    const { outputProfiles } = copy.document.video;
    // An output that is marked right comes back as the same object, so identity is enough to tell
    // that there is nothing to write.
    if (outputProfiles.every((output) => applyVideoDisplayStatus(output, catalog) === output)) {
      return;
    }
    copy.learn(({ video }) => {
      video.outputProfiles = video.outputProfiles.map((output) =>
        applyVideoDisplayStatus(output, catalog),
      );
    });
  }

  async function look(): Promise<void> {
    catalog = { ...catalog, isScanning: true };
    redraw();
    const { displays } = await bridge.getVideoDisplays();
    catalog = { displays, isScanning: false };
    isKnown = true;
    scanning = null;
    applyStatuses();
    onFound();
    redraw();
  }

  return {
    get catalog() {
      return catalog;
    },
    scan() {
      scanning ??= look();
      return scanning;
    },
    applyStatuses,
  };
}
