import type { Clock } from '../morvane-core/clock';

/** By the clock of each page. */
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

/** Leaves the page free for something more urgent. Never twice in a row, or nothing might be drawn. */
export function holdDrawing(clock: Clock, ms: number): void {
  const now = clock.now();
  if (now > (heldUntil.get(clock) ?? Number.NEGATIVE_INFINITY) + 4 * ms)
    heldUntil.set(clock, now + ms);
}
