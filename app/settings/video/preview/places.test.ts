/*
 * Checks the snapping of zones, the choice of a display for an output, and zooming by the wheel,
 * all as plain calls without a page. Each test builds its own data from the defaults and compares
 * the results with numbers or labels worked out by hand. The output size and the snap reach at the
 * top serve the snapping test.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { VideoZone } from '../../../bridge/requests/video';
import { defaultVideoOutput, defaultVideoZone } from '../../../morvane-core/settings/defaults';
import {
  chooseDisplayForNewOutput,
  selectedVideoDisplayOption,
  videoDisplayOptionsForOutput,
} from '../display-options';
import { boxOf, resizeBox } from './box';
import { snapMovingVideoZone, snapResizingVideoZone, videoZoneSnapTargets } from './snap';
import { WHOLE, zoomByWheel } from './view';

const output = { width: 1920, height: 1080 };
const reach = { x: 10, y: 10 };
/**
 * The given fields come last, so they win over the defaults.
 */
const zone = (id: string, fields: Partial<VideoZone>) => ({ ...defaultVideoZone(), id, ...fields });

test('a dragged zone is drawn to edges and middles, unless it would get too small', () => {
  // The other zone gives lines at 300 and 401 with its middle at 350.5. The odd width keeps the
  // expected results apart from each other.
  const zones = [
    zone('dragged', {}),
    zone('other', { x: 300, y: 200, width: 101, height: 100 }),
    zone('hidden', { x: 700, visible: false }),
  ];
  const targets = videoZoneSnapTargets(zones, 'dragged', output);
  // For the middle: 912 + 50 is 962, two pixels past 960, so x becomes 910. In the last row the
  // left edge is 4 away from 300, but the right edge at 400 is only 1 away from 401, so x becomes
  // 297.
  const moves: [what: string, x: number, width: number, to: number, guide: number | null][] = [
    ['free', 500, 100, 500, null],
    ['left edge to the other one', 293, 100, 300, 300],
    ['middle to the output’s middle', 912, 100, 910, 960],
    ['a hidden zone draws nothing', 705, 100, 705, null],
    ['the nearest of its lines wins', 296, 104, 297, 401],
  ];
  for (const [what, x, width, to, guide] of moves) {
    const box = { x, y: 450, width, height: 50 };
    const snapped = snapMovingVideoZone(box, targets, reach, output);
    assert.deepEqual([snapped.box.x, snapped.guides.x], [to, guide], what);
  }

  const start = { x: 305, y: 450, width: 100, height: 50 };
  const resized = (handle: 'ml' | 'br', dx: number, dy: number) => {
    // The same two steps as in a real drag: resize within the output first, then snap the edges.
    const edges = resizeBox(start, handle, dx, dy, output);
    return Object.values(boxOf(snapResizingVideoZone(edges, handle, targets, reach, output).edges));
  };
  // The left edge goes to 307 and is drawn to 300, which makes the width 105. The 99 downwards has
  // no effect, as this handle moves the left edge alone.
  assert.deepEqual(resized('ml', 2, 99), [300, 450, 105, 50]);
  // The left edge stops at 389, 16 pixels before the right one at 405.
  assert.deepEqual(resized('ml', 500, 0), [389, 450, 16, 50]);
  // Right goes from 400 to 401, and bottom from 545 to the output's middle at 540.
  assert.deepEqual(resized('br', -5, 45), [305, 450, 96, 90]);
});

test('an output finds its display by whatever a show has stored, and keeps one that is missing', () => {
  const display = (index: number, width: number, height: number) => ({
    id: `id-${index}`,
    index,
    label: `Display ${index}${index === 1 ? ' (Main)' : ''}`,
    isPrimary: index === 1,
    bounds: { x: 0, y: 0, width, height },
  });
  const catalog = { displays: [display(1, 1920, 1080), display(2, 1280, 720)], isScanning: false };
  const shown = (display: string, displays = catalog.displays, isScanning = false, id = '') => {
    const stored = { ...defaultVideoOutput(), display, displayId: id };
    const options = videoDisplayOptionsForOutput(stored, { displays, isScanning });
    return selectedVideoDisplayOption(stored, options)?.label;
  };
  const first = 'Display 1 (Primary) — 1920 × 1080 @ 60 Hz';
  assert.equal(shown('Display 1'), first);
  assert.equal(shown('id-1'), first);
  assert.equal(shown(first.toUpperCase()), first);
  // A stored id that is found wins over the name; in the next case an unknown id falls back to it.
  assert.equal(shown('Display 2', catalog.displays, false, 'id-1'), first);
  assert.equal(shown('Display 1', catalog.displays, false, 'of another machine'), first);
  // The same absent display reads differently when others were found, when the list is empty, and
  // when a scan is running.
  assert.equal(shown('Display 3'), 'Display 3 — Missing');
  assert.equal(shown('Display 3', []), 'Display 3 — Not Checked');
  assert.equal(shown('Display 3', [], true), 'Scanning displays...');

  const used = (...displays: string[]) =>
    chooseDisplayForNewOutput(
      displays.map((display) => ({ ...defaultVideoOutput(), display })),
      catalog,
    )?.value;
  assert.equal(used('Display 1'), 'Display 2');
  // With all displays taken, the first is offered again.
  assert.equal(used('Display 1', 'Display 2'), 'Display 1');
});

test('the wheel keeps what lies below the pointer, between 25 and 400 percent', () => {
  const pointer = { x: 100, y: 50 };
  const closer = zoomByWheel(WHOLE, pointer, -1);
  assert.ok(Math.abs(closer.zoom - 1.12) < 1e-9);
  // The pointer stood over 100 at zoom 1, so taking off the pan and dividing by the new zoom must
  // give 100 again.
  assert.ok(Math.abs((pointer.x - closer.pan.x) / closer.zoom - 100) < 1e-9);
  let view = closer;
  // Thirty more turns of 1.12 would go far beyond 4, so the limit must hold.
  for (let turns = 0; turns < 30; turns += 1) view = zoomByWheel(view, pointer, -1);
  assert.equal(view.zoom, 4);
  // At the limit a further turn must not shift the picture either.
  assert.equal(zoomByWheel(view, pointer, -1).pan.x, view.pan.x);
});
