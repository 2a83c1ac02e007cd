import { isOverlayOpen } from './overlays';

/**
 * Hands over what `read` makes of the next key, before anything else on the page hears of it: the
 * key may be GO. A key that `read` has no text for, such as Shift alone, is waited on. The answer
 * ends the wait.
 */
export function captureKey(
  read: (press: KeyboardEvent) => string,
  take: (keys: string, press: KeyboardEvent) => void,
): () => void {
  const end = new AbortController();
  window.addEventListener(
    'keydown',
    (press) => {
      if (isOverlayOpen()) return;
      press.preventDefault();
      press.stopImmediatePropagation();
      // The key that pressed the button may still be held.
      const keys = press.repeat ? '' : read(press);
      if (keys === '') return;
      end.abort();
      take(keys, press);
    },
    { capture: true, signal: end.signal },
  );
  return () => end.abort();
}
