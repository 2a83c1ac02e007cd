/** What the operator carries with the pointer from one place of the page to another. */
export interface Carried {
  /** It is over this part of the page now. */
  over(place: Place): void;
  /** It was let go there. */
  drop(place: Place): void;
  /** It is carried no more, whether it was dropped or not. */
  end(): void;
}

/** As an event of the pointer would say it, if nothing were carried. */
export type Place = Pick<PointerEvent, 'target' | 'clientX' | 'clientY' | 'ctrlKey'>;

/** So far beyond the edge of what was pressed, it isn't carried yet: a hasty hand slips. */
const SLIP_PX = 4;

/**
 * Carries `source` once the pointer has left it. Until then the press is a click on what was pressed,
 * wherever in there it ends. `area` outlives the drag.
 *
 * The page follows the pointer by itself. A drag of the browser begins where a finger slips as it
 * lets go, and may then keep all keys to itself until the next press: GO would be dead.
 */
export function carryFrom(
  source: HTMLElement,
  press: PointerEvent,
  area: HTMLElement,
  begin: () => Carried,
): void {
  const { target: pressed, pointerId } = press;
  if (!(pressed instanceof Element)) return;
  const { top, bottom, left, right } = source.getBoundingClientRect();
  const hasLeft = ({ clientX: x, clientY: y }: PointerEvent) =>
    x < left || x > right || y < top - SLIP_PX || y > bottom + SLIP_PX;
  const placeOf = ({ clientX, clientY, ctrlKey }: PointerEvent) => {
    return { target: document.elementFromPoint(clientX, clientY), clientX, clientY, ctrlKey };
  };
  const events = new AbortController();
  const options = { capture: true, signal: events.signal };
  let isBegun = false;
  let carried: Carried | null = null;
  let pointer = press;

  function end(): void {
    const ended = carried;
    carried = null;
    ended?.end();
  }

  // The click is for whatever has the pointer.
  pressed.setPointerCapture(pointerId);
  document.addEventListener(
    'pointermove',
    (event) => {
      // While another window is in front, the page may not hear that the pointer is let go.
      if (event.buttons === 0) {
        events.abort();
        end();
      } else if (!isBegun && hasLeft(event)) {
        isBegun = true;
        // What was pressed may go from the page meanwhile.
        area.setPointerCapture(pointerId);
        carried = begin();
      }
      pointer = event;
      carried?.over(placeOf(event));
    },
    options,
  );
  document.addEventListener('scroll', () => carried?.over(placeOf(pointer)), options);
  for (const type of ['pointerup', 'pointercancel'] as const) {
    document.addEventListener(
      type,
      (event) => {
        events.abort();
        if (type === 'pointerup') carried?.drop(placeOf(event));
        end();
      },
      options,
    );
  }
  window.addEventListener(
    'keydown',
    (event) => {
      // By default it is Stop All.
      if (event.key !== 'Escape' || !carried) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      end();
    },
    options,
  );
}
