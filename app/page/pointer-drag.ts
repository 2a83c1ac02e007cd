/** What follows from a press, until the pointer is let go. */
export interface PointerDrag {
  /** With each move, also outside the window. */
  move(event: PointerEvent): void;
  /** The pointer was let go, the system took it away, or the drag was ended from here. */
  end?(): void;
}

/**
 * Follows the pointer that has just pressed this element, which has the class `is-dragging`
 * meanwhile. The answer ends the drag earlier.
 */
export function followPointer(
  element: HTMLElement,
  { pointerId }: PointerEvent,
  { move, end }: PointerDrag,
): () => void {
  const events = new AbortController();
  const { signal } = events;
  const finish = () => {
    if (signal.aborted) return;
    events.abort();
    element.classList.remove('is-dragging');
    if (element.hasPointerCapture(pointerId)) element.releasePointerCapture(pointerId);
    end?.();
  };
  element.addEventListener(
    'pointermove',
    (event) => {
      if (event.pointerId !== pointerId) return;
      // While another window is in front, the page may not hear that the pointer is let go.
      if (event.buttons === 0) finish();
      else move(event);
    },
    { signal },
  );
  // The document hears it, too, when the element has gone from the page.
  document.addEventListener(
    'lostpointercapture',
    (event) => {
      if (event.pointerId === pointerId) finish();
    },
    { signal },
  );
  element.setPointerCapture(pointerId);
  element.classList.add('is-dragging');
  return finish;
}

/** A press that moves no further than this on the screen is a click: no hand is quite still. */
export const CLICK_PX = 2;
/** So far a hasty hand slips as it clicks, where a drag that short would be of no use. */
export const SLIP_PX = 10;

/** Where something can be dragged to. */
export type Way = 'sideways' | 'upright' | 'anywhere';

/**
 * As `followPointer`, for what a click must not move: `move` is called once the pointer is further than
 * `clickPx` from the place of its press, and only by a way that the drag can go.
 */
export function followDrag(
  element: HTMLElement,
  press: PointerEvent,
  way: Way,
  { move, end }: PointerDrag,
  clickPx = CLICK_PX,
): () => void {
  let isDrag = false;
  return followPointer(element, press, {
    move(event) {
      const sideways = way === 'upright' ? 0 : event.screenX - press.screenX;
      const down = way === 'sideways' ? 0 : event.screenY - press.screenY;
      isDrag ||= Math.hypot(sideways, down) > clickPx;
      if (isDrag) move(event);
    },
    end,
  });
}
