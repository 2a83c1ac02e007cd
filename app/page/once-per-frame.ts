import type { Clock } from '../morvane-core/clock';

/** Until when a page draws nothing, by its clock. */
const heldUntil = new WeakMap<Clock, number>();

/** Wraps what draws a view: however often it is called, it draws once before the next picture. */
export function oncePerFrame(clock: Clock, draw: () => void): () => void {
  let isWaiting = false;

  function drawUnlessHeld(): void {
    if (clock.now() < (heldUntil.get(clock) ?? 0)) {
      clock.frame(drawUnlessHeld);
      return;
    }
    isWaiting = false;
    draw();
  }

  return () => {
    if (isWaiting) return;
    isWaiting = true;
    clock.frame(drawUnlessHeld);
  };
}

/**
 * Has the page draw nothing until `drawAgain`, so that something more urgent goes first, or for so
 * long at most. Does nothing soon after another such moment, or the page might never draw.
 */
export function holdDrawing(clock: Clock, longestMs: number): void {
  const now = clock.now();
  if (now > (heldUntil.get(clock) ?? Number.NEGATIVE_INFINITY) + 4 * longestMs)
    heldUntil.set(clock, now + longestMs);
}

/** What was urgent is on its way. */
export function drawAgain(clock: Clock): void {
  heldUntil.set(clock, Math.min(clock.now(), heldUntil.get(clock) ?? Number.NEGATIVE_INFINITY));
}
