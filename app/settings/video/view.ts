import type { Point } from '../../bridge/requests/video';

/** How the preview is looked at. */
export interface View {
  readonly zoom: number;
  /** Where the picture's corner lies, in pixels of the screen from that of its place. */
  readonly pan: Point;
}

export const WHOLE: View = { zoom: 1, pan: { x: 0, y: 0 } };

const [SMALLEST, LARGEST] = [0.25, 4];
const [CLOSER, FURTHER] = [1.12, 0.89];

/** One turn of the wheel. What lies below the pointer stays there. */
export function zoomByWheel({ zoom, pan }: View, pointer: Point, deltaY: number): View {
  const wanted = zoom * (deltaY < 0 ? CLOSER : FURTHER);
  const next = Math.min(LARGEST, Math.max(SMALLEST, wanted));
  const keep = (at: number, corner: number) => at - ((at - corner) / zoom) * next;
  return { zoom: next, pan: { x: keep(pointer.x, pan.x), y: keep(pointer.y, pan.y) } };
}
