import { latinKey, normalizeKeyboardEvent } from '../morvane-core/control/shortcuts';

/** Hands over the next key with what is held beside it, before anything on the page hears of it. */
export function captureKey(take: (keys: string) => void): () => void {
  const end = new AbortController();
  window.addEventListener(
    'keydown',
    (event) => {
      event.preventDefault();
      event.stopImmediatePropagation();
      // The Enter that began the capture may still be held.
      const keys = event.repeat ? '' : normalizeKeyboardEvent(event, latinKey(event));
      if (keys === '') return;
      end.abort();
      take(keys);
    },
    { capture: true, signal: end.signal },
  );
  return () => end.abort();
}
