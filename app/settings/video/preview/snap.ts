import type { Point, VideoZone } from '../../../bridge/requests/video';
import type { Box, Size } from '../../../morvane-core/video/box';
import { type Edges, type Handle, smallestOn, within } from './box';

/** Zones are drawn to the edges and the middles of their output and of each other. */

export interface SnapTargets {
  readonly across: readonly number[];
  readonly down: readonly number[];
}

/** Where something has snapped: a line through the whole output. */
export interface Guides {
  readonly x: number | null;
  readonly y: number | null;
}

export const NO_GUIDES: Guides = { x: null, y: null };

export function videoZoneSnapTargets(
  zones: readonly VideoZone[],
  activeId: string,
  output: Size,
): SnapTargets {
  const others = zones.filter(({ id, visible }) => visible && id !== activeId);
  const line = (start: number, length: number) => [start, start + length, start + length / 2];
  return {
    across: [0, output.width].concat(
      output.width / 2,
      others.flatMap(({ x, width }) => line(x, width)),
    ),
    down: [0, output.height].concat(
      output.height / 2,
      others.flatMap(({ y, height }) => line(y, height)),
    ),
  };
}

/** The nearest target within reach; of equally near ones the first. */
function nearestVideoSnap(value: number, targets: readonly number[], reach: number): number | null {
  let nearest: number | null = null;
  for (const target of targets) {
    const distance = Math.abs(target - value);
    if (distance > reach) continue;
    if (nearest === null || distance < Math.abs(nearest - value)) nearest = target;
  }
  return nearest;
}

export function snapMovingVideoZone(
  box: Box,
  targets: SnapTargets,
  reach: Point,
  output: Size,
): { box: Box; guides: Guides } {
  const across = snapSide(box.x, box.width, targets.across, reach.x);
  const down = snapSide(box.y, box.height, targets.down, reach.y);
  return {
    box: {
      ...box,
      x: within(across.start, 0, output.width - box.width),
      y: within(down.start, 0, output.height - box.height),
    },
    guides: { x: across.guide, y: down.guide },
  };
}

/** Of a side's start, middle and end, the one that lies nearest to a target goes there. */
function snapSide(
  start: number,
  length: number,
  targets: readonly number[],
  reach: number,
): { start: number; guide: number | null } {
  let best = { start, guide: null as number | null };
  let least = Number.POSITIVE_INFINITY;
  for (const offset of [0, length / 2, length]) {
    const target = nearestVideoSnap(start + offset, targets, reach);
    if (target === null) continue;
    const distance = Math.abs(target - start - offset);
    if (distance >= least) continue;
    least = distance;
    best = { start: target - offset, guide: target };
  }
  return best;
}

/** Snaps the edges that the handle moves, unless the zone would get too small. */
export function snapResizingVideoZone(
  edges: Edges,
  handle: Handle,
  targets: SnapTargets,
  reach: Point,
  output: Size,
): { edges: Edges; guides: Guides } {
  const smallest = smallestOn(output);
  const snapped = { ...edges };
  const guides = { x: null as number | null, y: null as number | null };
  const snap = (edge: keyof Edges, axis: 'x' | 'y', mayBe: (target: number) => boolean) => {
    const lines = axis === 'x' ? targets.across : targets.down;
    const target = nearestVideoSnap(edges[edge], lines, reach[axis]);
    if (target === null || !mayBe(target)) return;
    snapped[edge] = target;
    guides[axis] = target;
  };
  if (handle.includes('l')) snap('left', 'x', (at) => at <= edges.right - smallest);
  if (handle.includes('r')) snap('right', 'x', (at) => at >= edges.left + smallest);
  if (handle.startsWith('t')) snap('top', 'y', (at) => at <= edges.bottom - smallest);
  if (handle.startsWith('b')) snap('bottom', 'y', (at) => at >= edges.top + smallest);
  return { edges: snapped, guides };
}
