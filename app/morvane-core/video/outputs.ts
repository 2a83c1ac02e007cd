import type { VideoMask, VideoZone } from '../../bridge/requests/video';
import { defaultVideoZone } from '../settings/defaults';
import { takeId } from '../settings/profile-list';
import type { VideoOutputProfile } from '../settings/profiles';
import { type Box, type Size, scaleBox } from './box';
import { normalizeVideoLayerStack } from './layer-stack';
import { VIDEO_LIMITS } from './limits';
import { parseVideoProfileResolution } from './video-routes';
import { gridSize } from './warp';
import { makeZoneMeshPointsInBounds } from './zone-geometry';

/**
 * The outputs as the mapping editor needs them: each with a zone, every item with an id of its own
 * and a place in the stack. Outputs that were completed before come back unchanged.
 */
export function ensureVideoDefaults(outputs: readonly VideoOutputProfile[]): VideoOutputProfile[] {
  return outputs.map((output) => {
    const size = parseVideoProfileResolution(output.resolution);
    const stored =
      output.zones.length > 0 ? output.zones : [defaultVideoZone(0, size.width, size.height)];
    const zones = withOwnIds(stored).map((zone) => completeMesh(keepZoneInside(zone, size), size));
    const masks = withOwnIds([...output.masks, ...zones.flatMap(liftMasks)]);
    const freed = zones.map((zone) => ({ ...zone, masks: [] }));
    const complete = { ...output, zones: freed, masks };
    return { ...complete, layers: normalizeVideoLayerStack({ ...complete, ...size }) };
  });
}

/** The zone as near to its rectangle as the output has room. */
export function keepZoneInside<Zone extends VideoZone>(zone: Zone, output: Size): Zone {
  return { ...zone, ...keepInside(zone, output, VIDEO_LIMITS.zonePixels) };
}

export function keepInside(box: Box, output: Size, smallest: number): Box {
  const side = (length: number, whole: number) => Math.min(whole, Math.max(smallest, length));
  const width = side(box.width, output.width);
  const height = side(box.height, output.height);
  const place = (start: number, room: number) => Math.min(room, Math.max(0, start));
  return {
    x: place(box.x, output.width - width),
    y: place(box.y, output.height - height),
    width,
    height,
  };
}

/**
 * The output in another resolution. Zones and masks keep their share of the whole, and the way back
 * leads to the old numbers.
 */
export function withResolution(output: VideoOutputProfile, resolution: string): VideoOutputProfile {
  const from = parseVideoProfileResolution(output.resolution);
  const to = parseVideoProfileResolution(resolution);
  const placed = <Item extends Box>(item: Item): Item => ({
    ...item,
    ...withoutRounding(scaleBox(item, from, to)),
  });
  return {
    ...output,
    resolution,
    zones: output.zones.map(placed),
    masks: output.masks.map(placed),
  };
}

/** Fractions of a pixel stay, or the way back would lead elsewhere. Only what should be whole is made so. */
function withoutRounding({ x, y, width, height }: Box): Box {
  const exact = (pixels: number) => {
    const whole = Math.round(pixels);
    return Math.abs(pixels - whole) < 1e-6 ? whole : pixels;
  };
  return { x: exact(x), y: exact(y), width: exact(width), height: exact(height) };
}

function completeMesh(zone: VideoZone, output: Size): VideoZone {
  const size = gridSize(zone.geometryMode);
  if (zone.meshPoints.length === size ** 2) return zone;
  const whole = { x: 0, y: 0, ...output };
  return { ...zone, meshPoints: makeZoneMeshPointsInBounds(size, whole, output) };
}

/**
 * The masks that a zone of an older show has for itself, as masks of the output in the same places.
 */
function liftMasks({ x, y, masks }: VideoZone): VideoMask[] {
  return masks.map((mask) => ({ ...mask, x: x + mask.x, y: y + mask.y }));
}

function withOwnIds<Item extends { id: string }>(items: readonly Item[]): Item[] {
  const taken = new Set<string>();
  return items.map((item, at) => ({ ...item, id: takeId(item.id, at + 1, taken) }));
}
