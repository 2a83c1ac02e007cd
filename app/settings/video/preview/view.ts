import type { Point } from '../../../bridge/requests/video';
import type { Size } from '../../../morvane-core/video/box';
import { HANDLE_REACH } from './box';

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

/** Where an output is drawn. */
export interface SurfacePlace {
  /** Where the corner of the output lies before `pan` moves it. */
  readonly corner: Point;
  readonly surface: Size;
  /** Pixels of the output for each of the screen. */
  readonly scale: Point;
}

/** Places an output in the middle of its room, as large as there is room, times the zoom. */
export function placeSurface(output: Size, room: Size, { zoom }: View): SurfacePlace {
  // Around the output there is room for the handles on its edges.
  const [width, height] = [room.width - 2 * HANDLE_REACH, room.height - 2 * HANDLE_REACH];
  const fit = Math.max(0.01, Math.min(width / output.width, height / output.height));
  const pixels = fit * zoom;
  return {
    corner: {
      x: (room.width - output.width * fit) / 2,
      y: (room.height - output.height * fit) / 2,
    },
    surface: { width: output.width * pixels, height: output.height * pixels },
    scale: { x: 1 / pixels, y: 1 / pixels },
  };
}
