import type { Protocol } from 'devtools-protocol';
import type { Size } from '../../platform';
import { type Session, unlessGone } from '../browser/debugging-pipe';
import { PAGE_SCALE } from './page-drag';

/** One step of the zoom level makes the page larger by this. */
const ZOOM_STEP = 1.2;

/** How large a page is drawn. */
export interface PageZoom {
  level(): number;
  /** By how much the picture of the page is larger than the page. */
  scale(): number;
  setLevel(level: number): Promise<void>;
  /** Draws the page for the window as large as it is now. */
  fit(window: Size): Promise<void>;
}

export function createPageZoom(page: Session, visible: boolean, factor: number): PageZoom {
  let level = Math.log(factor) / Math.log(ZOOM_STEP);
  let window: Size = { width: 0, height: 0 };
  let drawn = '';

  const scale = () => (visible ? ZOOM_STEP ** level : 1);

  async function draw(): Promise<void> {
    const view = zoomedView(ZOOM_STEP ** level, visible, window);
    // To the page, each of these commands is a new size of its window.
    if (JSON.stringify(view) === drawn) return;
    drawn = JSON.stringify(view);
    await unlessGone(page.send('Emulation.setDeviceMetricsOverride', view));
    if (!visible) return;
    const expression = `window[Symbol.for('${PAGE_SCALE}')] = ${scale()}`;
    // When this page is just being replaced, the next one has the scale from its first script.
    page.send('Runtime.evaluate', { expression }).catch(() => {});
  }

  return {
    level: () => level,
    scale,
    async setLevel(next) {
      level = next;
      await draw();
    },
    async fit(next) {
      window = next;
      await draw();
    },
  };
}

/**
 * On a screen the picture is scaled. Where nobody sees it the page gets more room instead: a test
 * driver aims at places as the page counts them, and would miss in a scaled picture.
 */
function zoomedView(
  factor: number,
  visible: boolean,
  window: Size,
): Protocol.Emulation.SetDeviceMetricsOverrideRequest {
  const plain = { width: 0, height: 0, deviceScaleFactor: 0, mobile: false };
  if (visible) return { ...plain, scale: factor };
  return {
    ...plain,
    width: Math.round(window.width / factor),
    height: Math.round(window.height / factor),
  };
}
