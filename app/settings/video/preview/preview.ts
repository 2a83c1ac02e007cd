/*
 * Shows the selected output in a viewport that can be zoomed and panned, and turns presses on it
 * into editor changes. A press adds a point to a mask being drawn, selects something, pans, or
 * starts a gesture from dragOf. Pans and gestures run through one follower, and while it is active
 * further presses and the wheel are ignored. View, room, guides and snapping are shared by these
 * functions, and drawing reads them afresh. Input is heard and the room measured only after show
 * has been called.
 */
import { html, render } from 'lit-html';
import type { PencilOverlay, Point } from '../../../bridge/requests/video';
import type { Scope } from '../../../morvane-core/scope';
import { videoLayoutPayloadForProfile } from '../../../morvane-core/video/video-routes';
import { followDrag } from '../../../page/pointer-drag';
import { createPatternSurfaces } from '../../../page/video/pattern-surfaces';
import type { MappingEditor } from '../editor';
import { type Selected, withMask } from '../mapping';
import { within } from './box';
import { drawPoint, isBeingDrawn } from './pencil';
import { dragOf, type Gesture } from './press';
import { drawPreviewHead } from './preview-head';
import { type Guides, NO_GUIDES } from './snap';
import { drawTools } from './tools';
import { placeSurface, type View, WHOLE, zoomByWheel } from './view';

/** The selected output as the audience sees it, with all that can be grabbed on it. */
export interface Preview {
  draw(): unknown;
  /** Follows pointers and the size of the window as long as the page is shown. */
  show(shown: Scope): void;
  /** A drag is under way: keys wait for its end. */
  readonly isBusy: boolean;
  /** The mask that is being drawn by hand on this output, as its display shows it. */
  pencilOn(outputId: string): PencilOverlay | null;
}

interface Options {
  editor: MappingEditor;
  /** Whether the test pattern is on. */
  hasPattern(): boolean;
  /** The pointer moves while a mask is drawn. */
  onPencil(): void;
  redraw(): void;
}

export function createPreview({ editor, hasPattern, onPencil, redraw }: Options): Preview {
  // Made once and reused by every draw, so the listeners and the size observer stay on the same
  // element.
  const viewport = document.createElement('div');
  viewport.className = 'video-viewport';
  // All positions are counted from the left edge, so a right-to-left page must not turn the layout
  // round.
  viewport.dir = 'ltr';
  const pictures = document.createElement('div');
  pictures.className = 'video-pictures';
  const surfaces = createPatternSurfaces(pictures, redraw);
  /** Ends the drag that is under way. */
  let endDrag: (() => void) | null = null;
  // Zero until the size observer has reported for the first time.
  let room = { width: 0, height: 0 };
  let view: View = WHOLE;
  let guides: Guides = NO_GUIDES;
  let isSnapping = true;
  /** Where the pointer is while a mask is drawn, in output pixels. */
  let pointer: Point | null = null;

  const placeOf = ({ output }: Selected) => {
    const layout = videoLayoutPayloadForProfile(output);
    return { layout, ...placeSurface(layout, room, view) };
  };

  /** A point of the window, in output pixels. */
  function toOutput(selected: Selected, { clientX, clientY }: MouseEvent): Point {
    const { layout, corner, scale } = placeOf(selected);
    const { left, top } = viewport.getBoundingClientRect();
    // Takes off the viewport's edge, the surface's corner and the pan, then scales. With clientX
    // 500, left 100, corner 20, pan 30 and scale 2 this is 350 × 2 = 700. A pointer beside the
    // picture gives the nearest point on its edge.
    const x = (clientX - left - corner.x - view.pan.x) * scale.x;
    const y = (clientY - top - corner.y - view.pan.y) * scale.y;
    return { x: within(x, 0, layout.width), y: within(y, 0, layout.height) };
  }

  const drawnMask = () => {
    const { selected } = editor;
    return selected?.type === 'mask' && isBeingDrawn(selected.item) ? selected : undefined;
  };

  function press(event: PointerEvent): void {
    const { selected } = editor;
    // Only the main button counts, and a second pointer can't begin anything during a drag.
    if (event.button !== 0 || endDrag || !selected) return;
    event.preventDefault();
    // What was typed belongs to the item that was selected until now.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();

    const drawn = drawnMask();
    if (drawn) {
      // Worked out before the edit, since the result also tells whether this press closed the
      // shape. The editor's 'drawing' step is ended only then, so it spans the points before it as
      // well.
      const next = drawPoint(drawn.item, toOutput(drawn, event));
      editor.go('drawing', (mapping) =>
        withMask(mapping, drawn.output.id, drawn.item.id, () => next),
      );
      if (!isBeingDrawn(next)) editor.end();
      return;
    }
    const pressed = event.target as Element;
    const layer = layerOf(pressed);
    if (!layer) {
      // A press beside all layers chooses the output and may go on as a pan.
      editor.select({ outputId: selected.output.id, layer: null });
      pan(event);
    } else if (selected.type !== layer.type || selected.item.id !== layer.id) {
      // The first press on another layer only selects it; dragging takes another press.
      editor.select({ outputId: selected.output.id, layer });
    } else {
      drag(event, selected, pressed);
    }
  }

  function follow(press: PointerEvent, { move, end }: Gesture): void {
    endDrag = followDrag(viewport, press, 'anywhere', {
      move: ({ clientX, clientY }) => move(clientX - press.clientX, clientY - press.clientY),
      end() {
        // Cleared before the gesture ends, so a redraw or a key handled from there no longer finds
        // the preview busy.
        endDrag = null;
        end();
      },
    });
  }

  function pan(event: PointerEvent): void {
    // The way is always that since the press, so it is added to the pan from then and not to the
    // current one.
    const start = view.pan;
    follow(event, {
      move(dx, dy) {
        view = { ...view, pan: { x: start.x + dx, y: start.y + dy } };
        redraw();
      },
      end: () => {},
    });
  }

  function drag(
    event: PointerEvent,
    selected: Exclude<Selected, { type: 'output' }>,
    pressed: Element,
  ): void {
    const { layout, scale } = placeOf(selected);
    const showGuides = (next: Guides) => {
      guides = next;
      redraw();
    };
    const gesture = dragOf(editor, selected, pressed, {
      output: layout,
      scale,
      isSnapping,
      showGuides,
    });
    // A warped zone pressed beside its points stays selected, and no drag begins.
    if (!gesture) return;
    const { output, item } = selected;
    follow(event, {
      ...gesture,
      move(dx, dy) {
        const now = editor.selected;
        // The selection can change during a drag, for instance when the item is removed. With
        // nothing selected the first test passes but the comparison of output ids fails, so the
        // drag ends instead of changing something that is gone.
        const isThere =
          now?.type !== 'output' && now?.output.id === output.id && now.item.id === item.id;
        if (isThere) gesture.move(dx, dy);
        else endDrag?.();
      },
    });
  }

  function turnWheel(event: WheelEvent): void {
    // Comes before the check, so the page doesn't scroll under the preview even while a drag
    // blocks zooming.
    event.preventDefault();
    const { selected } = editor;
    if (endDrag || !selected) return;
    const { corner } = placeOf(selected);
    const { left, top } = viewport.getBoundingClientRect();
    // Unlike in toOutput, the pan isn't taken off: zoomByWheel gets it with the view and works out
    // the new one from it.
    const at = { x: event.clientX - left - corner.x, y: event.clientY - top - corner.y };
    view = zoomByWheel(view, at, event.deltaY);
    redraw();
  }

  function followPencil(event: PointerEvent): void {
    const drawn = drawnMask();
    const next = drawn && event.type !== 'pointerleave' ? toOutput(drawn, event) : null;
    // toOutput makes a new object each time, so this holds only for null after null: moves without
    // a mask being drawn report nothing.
    if (next === pointer) return;
    pointer = next;
    onPencil();
  }

  function drawSurface(selected: Selected) {
    const { layout, corner, surface } = placeOf(selected);
    const isPatternOn = hasPattern();
    if (isPatternOn && room.width > 0) {
      // As sharp as the screen, but never sharper than the output.
      const sharpness = Math.min(
        layout.width,
        surface.width * Math.max(1, window.devicePixelRatio),
      );
      // For an output 1920 × 1080 shown 640 wide on a screen with ratio 2, sharpness is 1280 and
      // the picture is drawn at 1280 × 720.
      const part = sharpness / layout.width;
      surfaces.draw(layout, {
        width: Math.max(1, Math.round(layout.width * part)),
        height: Math.max(1, Math.round(layout.height * part)),
      });
    }
    // Corner plus pan is the same sum that toOutput takes off, so the two have to change together.
    const place = `width: ${surface.width}px; height: ${surface.height}px;
      translate: ${corner.x + view.pan.x}px ${corner.y + view.pan.y}px`;
    const output = { width: layout.width, height: layout.height };
    return html`<div
      class="video-surface ${drawnMask() ? 'drawing' : ''}"
      data-surface
      style=${place}
    >
      ${isPatternOn ? pictures : null}
      <div data-tools>${drawTools({ selected, output, surface, guides })}</div>
    </div>`;
  }

  return {
    get isBusy() {
      return endDrag !== null;
    },

    pencilOn(outputId) {
      const drawn = drawnMask();
      // Also covers the case that no mask is being drawn, as undefined equals no id.
      if (drawn?.output.id !== outputId) return null;
      const { x, y, width, height, points } = drawn.item;
      // The points are fractions of the mask's box, but the pointer is in output pixels.
      return { mask: { x, y, width, height }, points, pointer };
    },

    show(shown) {
      const events = new AbortController();
      const { signal } = events;
      viewport.addEventListener('pointerdown', press, { signal });
      // Must not be passive, or the browser would ignore preventDefault and scroll.
      viewport.addEventListener('wheel', turnWheel, { signal, passive: false });
      viewport.addEventListener('pointermove', followPencil, { signal });
      viewport.addEventListener('pointerleave', followPencil, { signal });
      // An observer also reports once when it starts, which gives the first size and the first
      // draw with it.
      const size = new ResizeObserver(() => {
        room = { width: viewport.clientWidth, height: viewport.clientHeight };
        redraw();
      });
      size.observe(viewport);
      // When the page goes, a drag still under way is ended too, so isBusy can't stay true.
      shown.own(() => {
        endDrag?.();
        events.abort();
        size.disconnect();
      });
    },

    draw() {
      const { selected } = editor;
      if (!selected) {
        return html`<section class="video-preview">
          <h2>No Output Selected</h2>
          <p>Select an Output Device<br />to preview and edit masks.</p>
        </section>`;
      }
      // The viewport has its own render; the template below merely puts the element in place.
      // Snapping needs no redraw there, as the checkbox already shows it and the next drag reads
      // it.
      render(drawSurface(selected), viewport);
      return html`<section class="video-preview">
        ${drawPreviewHead(editor, {
          zoom: view.zoom,
          isSnapping,
          setSnapping(isOn) {
            isSnapping = isOn;
          },
          showWhole() {
            view = WHOLE;
            redraw();
          },
        })}
        ${viewport}
      </section>`;
    },
  };
}

function layerOf(pressed: Element) {
  // Searches upwards, so a press on anything inside a layer counts for that layer. Null means the
  // press was beside all of them.
  const { zone, mask } = pressed.closest<HTMLElement>('[data-zone], [data-mask]')?.dataset ?? {};
  if (zone !== undefined) return { type: 'zone', id: zone } as const;
  return mask === undefined ? null : ({ type: 'mask', id: mask } as const);
}
