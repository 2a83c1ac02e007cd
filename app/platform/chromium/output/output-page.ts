import type { Protocol } from 'devtools-protocol';
import type { PageMessage } from '../page/page-guard';

/** A key that was pressed in an output, as the browser takes it for another page. */
export type PassedKey = Pick<
  Protocol.Input.DispatchKeyEventRequest,
  'type' | 'key' | 'code' | 'windowsVirtualKeyCode' | 'modifiers' | 'text' | 'autoRepeat'
>;

/**
 * Passes on what the desktop has to see to: keys, which mean nothing on an output, and displays that
 * come, go or change. Runs inside the page, so it uses nothing from outside.
 */
export function reportFromOutput(tell: (message: PageMessage) => void): void {
  const pass = (event: KeyboardEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    const { type, key, code, keyCode, repeat, altKey, ctrlKey, metaKey, shiftKey } = event;
    const modifiers = [altKey, ctrlKey, metaKey, shiftKey].reduce(
      (bits, held, at) => bits + (held ? 2 ** at : 0),
      0,
    );
    const press = { key, code, windowsVirtualKeyCode: keyCode, modifiers, autoRepeat: repeat };
    if (type === 'keyup') return tell({ what: 'key', press: { type: 'keyUp', ...press } });
    const typed = key === 'Enter' ? '\r' : key;
    const text = typed.length === 1 && !ctrlKey && !metaKey ? typed : undefined;
    tell({ what: 'key', press: { type: text ? 'keyDown' : 'rawKeyDown', ...press, text } });
  };
  window.addEventListener('keydown', pass, true);
  window.addEventListener('keyup', pass, true);

  type Screens = EventTarget & { screens: readonly EventTarget[] };
  const changed = () => {
    tell({ what: 'displays-changed' });
  };
  const follow = (screens: Screens) => {
    // Each tells by itself that it has moved or got another resolution. To add a listener twice is to
    // add it once.
    for (const screen of screens.screens) screen.addEventListener('change', changed);
  };
  (window as { getScreenDetails?(): Promise<Screens> }).getScreenDetails?.().then(
    (screens) => {
      follow(screens);
      screens.addEventListener('screenschange', () => {
        follow(screens);
        changed();
      });
    },
    // This browser doesn't tell of displays, so an output stays where the system puts it.
    () => {},
  );
}
