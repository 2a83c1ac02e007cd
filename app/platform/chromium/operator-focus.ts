import type { Rect } from '../platform';
import { type DebuggingPipe, unlessGone } from './browser/debugging-pipe';
import { findFilmsOn, type LastUsed, locate } from './last-used';
import type { PassedKey } from './output/output-page';

/** The keyboard, which stays with the window that the operator used last. */
export interface OperatorFocus {
  /** To be called before the output is seen: the operator's page never notices that it takes the focus. */
  keepKeys(): Promise<void>;
  /** Gives the focus back, unless that would cover a film. Then the output's keys have to be passed. */
  giveBack(): Promise<void>;
  /** Brings the output in front of the operator's window again, where both share a display. */
  goBehind(): Promise<void>;
  /** The output was clicked: keys aren't meant for a native dialog any more. */
  turnFromDialog(): void;
  /** The operator's page takes the key. */
  pass(key: PassedKey): Promise<void>;
  /** The output has gone. */
  end(): Promise<void>;
}

/** For one output, by its target id. `display` tells which one it fills now, if any. */
export function createOperatorFocus(
  browser: DebuggingPipe,
  lastUsed: LastUsed,
  {
    output,
    staysBehind,
    display,
  }: { output: string; staysBehind: boolean; display(): Rect | null },
): OperatorFocus {
  const activate = (targetId: string) => browser.send('Target.activateTarget', { targetId });

  async function emulate(enabled: boolean): Promise<void> {
    const { window } = lastUsed;
    if (!window) return;
    await unlessGone(window.page.send('Emulation.setFocusEmulationEnabled', { enabled }));
  }

  return {
    async keepKeys() {
      if (!staysBehind) lastUsed.films.set(output, { output, display, isInFront: true });
      await emulate(true);
    },

    async giveBack() {
      const { window, asking, heldKeys } = lastUsed;
      // In front, the window could cover the native dialog in which the operator types.
      if (!window || heldKeys.areHeldFrom(window.page)) return;
      const isCovered = !staysBehind && (await findFilmsOn(browser, lastUsed, window)).length > 0;
      if (!isCovered || asking.has(window)) await activate(window.targetId);
    },

    async goBehind() {
      const { window, films, asking } = lastUsed;
      const film = films.get(output);
      if (!window || !film) return;
      film.isInFront = true;
      const isOn = await locate(browser, window);
      // Meanwhile a question may have come forward, or the operator have turned to another window.
      const isUsed = window === lastUsed.window;
      if (isUsed && isOn(display()) && !asking.has(window)) await activate(output);
    },

    async end() {
      const { window } = lastUsed;
      if (!window) return;
      const isOn = await locate(browser, window);
      if (isOn(display())) await activate(window.targetId);
      await emulate(false);
    },

    turnFromDialog() {
      const { window, heldKeys } = lastUsed;
      if (window) heldKeys.giveTo(window.page);
    },

    async pass(key) {
      const { window } = lastUsed;
      if (!window) return;
      await emulate(true);
      await window.page.send('Input.dispatchKeyEvent', key);
    },
  };
}
