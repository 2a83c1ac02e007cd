import { SLIP_PX } from './pointer-drag';
import { takesText } from './typing/fields';

/** What the operator carries with the pointer from one place of the page to another. */
export interface Carried {
  /** It is over this part of the page now. */
  over(place: Place): void;
  /** It is carried no more. */
  end(): void;
  /** It was let go there, and not given up. Comes behind `end`. */
  drop(place: Place): void;
}

/** As an event of the pointer would say it, if nothing were carried. */
export type Place = Pick<PointerEvent, 'target' | 'clientX' | 'clientY' | 'ctrlKey'>;

/**
 * Carries `source`, a row, once the pointer has left it. Until then the press is a click on what was
 * pressed, wherever in there it ends. `area` outlives the drag.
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
  const { target: pressed, pointerId, pointerType, button } = press;
  // In a text that is being written, the pointer selects letters. A finger scrolls.
  if (!(pressed instanceof Element) || takesText(pressed)) return;
  if (button !== 0 || pointerType === 'touch') return;
  const { top, bottom, left, right } = source.getBoundingClientRect();
  const hasLeft = ({ clientX: x, clientY: y }: PointerEvent) =>
    x < left - SLIP_PX || x > right + SLIP_PX || y < top - SLIP_PX || y > bottom + SLIP_PX;
  const placeOf = ({ clientX, clientY, ctrlKey }: Omit<Place, 'target'>) => {
    return { target: document.elementFromPoint(clientX, clientY), clientX, clientY, ctrlKey };
  };
  const events = new AbortController();
  const options = { capture: true, signal: events.signal };
  const onPointer = (
    type: 'pointermove' | 'pointerup' | 'pointercancel',
    act: (event: PointerEvent) => void,
  ) => {
    // A finger on the screen doesn't move what the mouse carries.
    const actOnOwn = (event: PointerEvent) => event.pointerId === pointerId && act(event);
    document.addEventListener(type, actOnOwn, options);
  };
  let hasBegun = false;
  let carried: Carried | null = null;
  let pointer: Omit<Place, 'target'> = press;

  /** Answers what was carried until now. */
  function putDown(): Carried | null {
    const ended = carried;
    carried = null;
    source.classList.remove('dragging-row');
    ended?.end();
    return ended;
  }

  function finish(): Carried | null {
    events.abort();
    return putDown();
  }

  // The click is for whatever has the pointer.
  pressed.setPointerCapture(pointerId);
  onPointer('pointermove', (event) => {
    pointer = event;
    // While another window is in front, the page may not hear that the pointer is let go.
    if (event.buttons === 0) finish();
    else if (!hasBegun && hasLeft(event)) {
      hasBegun = true;
      // What was pressed may go from the page meanwhile.
      area.setPointerCapture(pointerId);
      source.classList.add('dragging-row');
      carried = begin();
    }
    carried?.over(placeOf(event));
  });
  onPointer('pointerup', (event) => finish()?.drop(placeOf(event)));
  onPointer('pointercancel', finish);
  document.addEventListener('scroll', () => carried?.over(placeOf(pointer)), options);
  const cancel = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !carried) return;
    // By default it is Stop All.
    event.preventDefault();
    event.stopImmediatePropagation();
    putDown();
  };
  window.addEventListener('keydown', cancel, options);
  /** Ctrl may say what a drop does, and is pressed and let go while the pointer rests. */
  const followCtrl = ({ ctrlKey }: KeyboardEvent) => {
    pointer = { clientX: pointer.clientX, clientY: pointer.clientY, ctrlKey };
    carried?.over(placeOf(pointer));
  };
  window.addEventListener('keydown', followCtrl, options);
  window.addEventListener('keyup', followCtrl, options);
}
