/*
 * Turns a press on the selected zone or mask into a gesture that changes it through the editor.
 * dragOf picks the kind of drag; each move then works out the result from the item as it was at
 * the press and the whole way since, so rounding and limits don't add up from move to move.
 * Distances come in screen pixels and are scaled to the output first. A gesture has to be ended,
 * as its end also closes the editor's step.
 */
import type { Point } from '../../../bridge/requests/video';
import type { Size } from '../../../morvane-core/video/box';
import type { MappingEditor } from '../editor';
import { type Selected, withMask, withZone } from '../mapping';
import { boxOf, HANDLES, type Handle, moveBox, resizeBox } from './box';
import { moveMeshPoint } from './mesh';
import {
  type Guides,
  NO_GUIDES,
  snapMovingVideoZone,
  snapResizingVideoZone,
  videoZoneSnapTargets,
} from './snap';

/** What a press on the selected zone or mask begins. */
export interface Gesture {
  /** With the way since the press, in pixels of the screen. */
  move(dx: number, dy: number): void;
  end(): void;
}

/** In pixels of the screen. */
const SNAP_REACH = 7;

/**
 * Taken once at the press and kept for the whole drag.
 */
interface Place {
  output: Size;
  /** Pixels of the output for each of the screen. */
  scale: Point;
  isSnapping: boolean;
  showGuides(guides: Guides): void;
}

/**
 * The drag that this press begins. Nothing for a warped zone that is pressed beside its points: it
 * isn't moved as a whole.
 */
export function dragOf(
  editor: MappingEditor,
  selected: Exclude<Selected, { type: 'output' }>,
  pressed: Element,
  place: Place,
): Gesture | undefined {
  const point = pressed.closest<HTMLElement>('[data-point]')?.dataset.point;
  const name = pressed.closest<HTMLElement>('[data-handle]')?.dataset.handle;
  // An unknown or absent name gives undefined, which the drags below take as moving the whole
  // item.
  const handle = HANDLES.find((one) => one === name);
  if (selected.type === 'mask') return dragMask(editor, selected, handle, place);
  if (selected.item.geometryMode === 'transform') return dragZone(editor, selected, handle, place);
  // Compared with undefined because the index is text from the page and the first point has index
  // 0.
  return point === undefined ? undefined : dragPoint(editor, selected, Number(point), place);
}

function dragMask(
  editor: MappingEditor,
  { output: { id }, item }: Extract<Selected, { type: 'mask' }>,
  handle: Handle | undefined,
  { output, scale }: Place,
): Gesture {
  return {
    move(across, down) {
      const [dx, dy] = [across * scale.x, down * scale.y];
      // Masks don't snap. Resizing rounds all four values, while moving rounds the position alone.
      const box = handle
        ? boxOf(resizeBox(item, handle, dx, dy, output))
        : whole(moveBox(item, dx, dy, output));
      // The box is laid over the mask as it is in the mapping now, so its other fields aren't set
      // back to their state at the press.
      editor.go('drag', (mapping) =>
        withMask(mapping, id, item.id, (mask) => ({ ...mask, ...boxIn(box) })),
      );
    },
    end: editor.end,
  };
}

function dragZone(
  editor: MappingEditor,
  { output: { id, zones }, item }: Extract<Selected, { type: 'zone' }>,
  handle: Handle | undefined,
  { output, scale, isSnapping, showGuides }: Place,
): Gesture {
  const targets = videoZoneSnapTargets(zones, item.id, output);
  // Scaled so that the reach feels the same at every zoom: with 3 output pixels to one of the
  // screen it is 21. When snapping is off, no distance can be below minus infinity, so the same
  // code runs and nothing catches.
  const reach = isSnapping
    ? { x: SNAP_REACH * scale.x, y: SNAP_REACH * scale.y }
    : { x: Number.NEGATIVE_INFINITY, y: Number.NEGATIVE_INFINITY };

  function place(dx: number, dy: number) {
    if (!handle) {
      const moved = moveBox(item, dx, dy, output);
      const { box, guides } = snapMovingVideoZone(moved, targets, reach, output);
      return { box: whole(box), guides };
    }
    const resized = resizeBox(item, handle, dx, dy, output);
    // Snapping works on the unrounded edges; whole pixels come last.
    const { edges, guides } = snapResizingVideoZone(resized, handle, targets, reach, output);
    return { box: boxOf(edges), guides };
  }

  return {
    move(across, down) {
      const { box, guides } = place(across * scale.x, down * scale.y);
      showGuides(guides);
      editor.go('drag', (mapping) =>
        withZone(mapping, id, item.id, (zone) => ({ ...zone, ...boxIn(box) })),
      );
    },
    end() {
      // Cleared first, or the lines would stay on the preview after the drag.
      showGuides(NO_GUIDES);
      editor.end();
    },
  };
}

function dragPoint(
  editor: MappingEditor,
  { output: { id }, item }: Extract<Selected, { type: 'zone' }>,
  index: number,
  { output, scale }: Place,
): Gesture {
  const start = item.meshPoints[index] ?? { x: 0, y: 0 };
  return {
    move(across, down) {
      // Mesh points are fractions of the output: 96 screen pixels at scale 2 are 192 of 1920, so x
      // grows by 0.1. moveMeshPoint keeps the result between 0 and 1.
      const x = start.x + (across * scale.x) / output.width;
      const y = start.y + (down * scale.y) / output.height;
      editor.go('drag', (mapping) =>
        withZone(mapping, id, item.id, (zone) => moveMeshPoint(zone, index, { x, y }, output)),
      );
    },
    end: editor.end,
  };
}

/**
 * Picks out the four fields because moveBox passes along everything its argument holds. Spreading
 * that whole would write the old item over the current one.
 */
const boxIn = ({ x, y, width, height }: Point & Size) => ({ x, y, width, height });

/** A move keeps the size as it is. */
const whole = <Box extends Point>(box: Box): Box => ({
  ...box,
  x: Math.round(box.x),
  y: Math.round(box.y),
});
