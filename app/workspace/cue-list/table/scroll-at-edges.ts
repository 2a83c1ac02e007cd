import type { Clock } from '../../../morvane-core/clock';

/** So near to an edge, the list moves. */
const EDGE_PX = 24;
/** How far it moves in a second, right at the edge. */
const MOST_PX = 700;

/** Scrolls a list while something is carried along its upper or lower edge. */
export function scrollAtEdges(
  clock: Clock,
  list: HTMLElement,
): { follow(clientY: number): void; end(): void } {
  const { top, bottom } = list.getBoundingClientRect();
  let speed = 0;
  let last = clock.now();
  let cancel = clock.frame(scroll);

  function scroll(): void {
    const now = clock.now();
    list.scrollTop += (speed * (now - last)) / 1000;
    last = now;
    cancel = clock.frame(scroll);
  }

  return {
    follow(clientY) {
      const isInside = clientY >= top && clientY <= bottom;
      const up = Math.max(0, top + EDGE_PX - clientY);
      const down = Math.max(0, clientY + EDGE_PX - bottom);
      speed = isInside ? ((down - up) / EDGE_PX) * MOST_PX : 0;
    },
    end: () => cancel(),
  };
}
