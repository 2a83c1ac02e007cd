/** Where a page keeps by how much its picture is scaled. */
export const PAGE_SCALE = 'desktop.scale';

/**
 * In a scaled picture the browser tells the place of the mouse as the page counts it, but that of a
 * file that is dragged there as the window does. So drags are taken from it and go on where the pointer
 * is. Near the edge of an area that scrolls, they scroll it, as the browser would.
 * Runs inside pages, so it uses nothing from outside.
 */
export function aimDrags(pageScale: string): void {
  const EDGE_PX = 20;
  const SCROLL_PX_A_MS = 0.5;
  const LONGEST_STEP_MS = 50;
  const getScale = (): number => Reflect.get(window, Symbol.for(pageScale)) ?? 1;
  /** What the page was told last to be under the pointer, and where that is. */
  let under: Element | null = null;
  let place: { x: number; y: number } | null = null;
  let scrolls = false;
  let scrolledAt = 0;

  /** Tells the page of the drag at its true place. Whether the page takes it. */
  const send = (type: string, event: DragEvent, to: Element, related: Element | null = null) => {
    const { screenX, screenY, ctrlKey, shiftKey, altKey, metaKey, dataTransfer } = event;
    const sent = new DragEvent(type, {
      bubbles: true,
      cancelable: type !== 'dragleave',
      composed: true,
      clientX: event.clientX / getScale(),
      clientY: event.clientY / getScale(),
      relatedTarget: related,
      ...{ screenX, screenY, ctrlKey, shiftKey, altKey, metaKey, dataTransfer },
    });
    return !to.dispatchEvent(sent);
  };

  const moveTo = (next: Element | null, event: DragEvent) => {
    const last = under;
    if (next === last) return;
    under = next;
    if (next) send('dragenter', event, next, last);
    if (last) send('dragleave', event, last, next);
  };

  /** How far an area is to be scrolled whose edges are there. */
  const scrollBy = (at: number, start: number, end: number, px: number) =>
    at < start || at > end ? 0 : at < start + EDGE_PX ? -px : at > end - EDGE_PX ? px : 0;

  /** Scrolls the innermost area that can be at this place. Whether there was one. */
  const scroll = ({ x, y }: { x: number; y: number }, px: number): boolean => {
    for (let area = document.elementFromPoint(x, y); area; area = area.parentElement) {
      const { overflowX, overflowY } = getComputedStyle(area);
      const { left, right, top, bottom } = area.getBoundingClientRect();
      const { scrollLeft, scrollTop } = area;
      if (/auto|scroll/.test(overflowX)) area.scrollLeft += scrollBy(x, left, right, px);
      if (/auto|scroll/.test(overflowY)) area.scrollTop += scrollBy(y, top, bottom, px);
      if (area.scrollLeft !== scrollLeft || area.scrollTop !== scrollTop) return true;
    }
    return false;
  };

  /** The pointer may rest at an edge, so this goes on by itself until it is elsewhere. */
  const scrollOn = (now: number) => {
    const px = SCROLL_PX_A_MS * Math.min(LONGEST_STEP_MS, now - scrolledAt);
    scrolledAt = now;
    scrolls = place !== null && scroll(place, Math.max(1, px));
    if (scrolls) requestAnimationFrame(scrollOn);
  };

  const take = (event: DragEvent) => {
    if (!event.isTrusted || getScale() === 1) return;
    event.stopImmediatePropagation();
    event.preventDefault();
    const { type, clientX, clientY, dataTransfer, relatedTarget } = event;
    if (type === 'dragleave') {
      if (relatedTarget) return;
      place = null;
      moveTo(null, event);
      return;
    }
    place = { x: clientX / getScale(), y: clientY / getScale() };
    moveTo(document.elementFromPoint(place.x, place.y), event);
    const isTaken = under !== null && send(type === 'drop' ? 'drop' : 'dragover', event, under);
    if (!isTaken && dataTransfer) dataTransfer.dropEffect = 'none';
    if (type === 'drop') [under, place] = [null, null];
    if (scrolls || !place) return;
    scrolls = true;
    requestAnimationFrame(scrollOn);
  };
  for (const type of ['dragenter', 'dragover', 'dragleave', 'drop'] as const) {
    window.addEventListener(type, take, { capture: true });
  }
}
