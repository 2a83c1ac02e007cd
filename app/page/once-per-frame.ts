import type { Clock } from '../morvane-core/clock';

/** Wraps what draws a view: however often it is called, it draws once before the next picture. */
export function oncePerFrame(clock: Clock, draw: () => void): () => void {
  let isWaiting = false;
  return () => {
    if (isWaiting) return;
    isWaiting = true;
    clock.frame(() => {
      isWaiting = false;
      draw();
    });
  };
}
