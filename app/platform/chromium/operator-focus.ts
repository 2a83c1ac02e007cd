import type { OutputWindowOptions, Rect } from '../platform';
import { type DebuggingPipe, unlessGone } from './debugging-pipe';
import type { EmptyWindow } from './empty-window';
import type { PassedKey } from './output-page';
import type { LastUsed } from './window';

/** The keyboard, which stays with the window that the operator used last. */
export interface OperatorFocus {
  /** To be called before an output is seen: the operator's page never notices that it takes the focus. */
  keepKeys(): Promise<void>;
  /** Gives the focus back, unless that would cover a film. Then the output's keys have to be passed. */
  giveBack(): Promise<void>;
  /** Brings an output in front of the operator's window again, where both share a display. */
  goBehind(output: string): Promise<void>;
  /** The operator's page takes the key, and is seen again when it answers with a question. */
  pass(key: PassedKey): Promise<void>;
  /** The output has gone. */
  end(): Promise<void>;
}

const IS_ASKING = `document.querySelector(':modal') !== null`;

export function createOperatorFocus(
  browser: DebuggingPipe,
  lastUsed: LastUsed,
  { display: { bounds }, staysBehind }: OutputWindowOptions,
): OperatorFocus {
  /** Whether the operator's window has the middle of its bounds on one of these displays. */
  async function wouldCover(targetId: string, displays: Iterable<Rect> = [bounds]) {
    const {
      left = 0,
      top = 0,
      width = 0,
      height = 0,
    } = (await browser.send('Browser.getWindowForTarget', { targetId })).bounds;
    return [...displays].some((display) => {
      const [x, y] = [left + width / 2 - display.x, top + height / 2 - display.y];
      return x >= 0 && y >= 0 && x < display.width && y < display.height;
    });
  }

  async function isAsking({ page }: EmptyWindow): Promise<boolean> {
    const { result } = await page.send('Runtime.evaluate', { expression: IS_ASKING });
    return result.value === true;
  }

  async function emulate(enabled: boolean): Promise<void> {
    const { window } = lastUsed;
    if (!window) return;
    await unlessGone(window.page.send('Emulation.setFocusEmulationEnabled', { enabled }));
  }

  return {
    async keepKeys() {
      if (!staysBehind) lastUsed.filled.add(bounds);
      await emulate(true);
    },

    async giveBack() {
      const { window } = lastUsed;
      if (!window) return;
      const { targetId } = window;
      const isCovered = !staysBehind && (await wouldCover(targetId, lastUsed.filled));
      // A question that came while the film appeared has to be seen.
      if (isCovered && !(await isAsking(window))) return;
      await browser.send('Target.activateTarget', { targetId });
    },

    async goBehind(output) {
      const { window } = lastUsed;
      if (!window || staysBehind || !(await wouldCover(window.targetId))) return;
      if (await isAsking(window)) return;
      await browser.send('Target.activateTarget', { targetId: output });
    },

    async end() {
      const { window } = lastUsed;
      if (!window) return;
      const { targetId } = window;
      if (await wouldCover(targetId)) await browser.send('Target.activateTarget', { targetId });
      await emulate(false);
    },

    async pass(key) {
      const { window } = lastUsed;
      if (!window) return;
      const { page, targetId } = window;
      await emulate(true);
      await page.send('Input.dispatchKeyEvent', key);
      if (await isAsking(window)) await browser.send('Target.activateTarget', { targetId });
    },
  };
}
