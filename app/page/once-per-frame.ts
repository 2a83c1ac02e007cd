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
 * Has the page draw nothing for a moment, so that something more urgent goes first. Does nothing
 * soon after another such moment, or the page might never draw.
 */
export function holdDrawing(clock: Clock, ms: number): void {
  const now = clock.now();
  if (now > (heldUntil.get(clock) ?? Number.NEGATIVE_INFINITY) + 4 * ms)
    heldUntil.set(clock, now + ms);
}
