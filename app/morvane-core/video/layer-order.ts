import type {
  VideoLayer,
  VideoLayout,
  VideoMask,
  VideoPlay,
  VideoZone,
} from '../../bridge/requests/video';

/** What lies above what on an output, and which masks cut into which zones. */

/** From the lowest on. Without a stack of its own, an output has its masks below all zones. */
export function orderedLayers({ layers, masks, zones }: VideoLayout): readonly VideoLayer[] {
  if (layers.length > 0) return layers;
  return [
    ...masks.map(({ id }) => ({ type: 'mask', id }) as const),
    ...zones.map(({ id }) => ({ type: 'zone', id }) as const),
  ];
}

/** The zones that can be seen, the lowest first. */
export function orderedVisibleZones(layout: VideoLayout): VideoZone[] {
  const zones = layout.zones.filter(({ visible }) => visible);
  const places = new Map<string, number>();
  for (const [place, { type, id }] of orderedLayers(layout).entries()) {
    if (type === 'zone' && !places.has(id)) places.set(id, place);
  }
  const placeOf = ({ id }: VideoZone) => places.get(id) ?? Number.POSITIVE_INFINITY;
  const stacked = zones.filter(({ id }) => places.has(id));
  const others = zones.filter(({ id }) => !places.has(id));
  return [
    ...stacked.sort((a, b) => placeOf(a) - placeOf(b)),
    ...others.sort((a, b) => (a.zIndex ?? 0) - (b.zIndex ?? 0)),
  ];
}

/** Where a picture is to stand on its output. */
export type PicturePlace = Pick<VideoPlay, 'layout' | 'playbackMode' | 'selectedZoneIds'>;

/** The zones on which a picture is seen, the lowest first. */
export function zonesOfPicture({
  layout,
  playbackMode,
  selectedZoneIds,
}: PicturePlace): VideoZone[] {
  const all = orderedVisibleZones(layout);
  return playbackMode === 'selected-zones'
    ? all.filter(({ id }) => selectedZoneIds.includes(id))
    : all;
}

/**
 * Whether the picture has its rectangles for itself, so that others stay beside it, and masks leave it alone.
 */
export function isPartial(place: PicturePlace): boolean {
  return (
    place.playbackMode === 'selected-zones' &&
    zonesOfPicture(place).every(({ geometryMode }) => geometryMode === 'transform')
  );
}

/**
 * The masks that cut holes into the zone: those that lie below it, and its own; all of them placed
 * on the output.
 */
export function activeMasksForZone(layout: VideoLayout, zone: VideoZone): VideoMask[] {
  const layers = orderedLayers(layout);
  const end = layers.findIndex(({ type, id }) => type === 'zone' && id === zone.id);
  const below = (end < 0 ? layers : layers.slice(0, end)).flatMap(({ type, id }) => {
    const mask = type === 'mask' && layout.masks.find((one) => one.id === id);
    return mask ? [mask] : [];
  });
  const own = zone.masks.map((mask) => ({ ...mask, x: zone.x + mask.x, y: zone.y + mask.y }));
  return [...below, ...own].filter(({ visible }) => visible);
}

/**
 * Zones that follow each other in the stack and are all rectangles, or all warped. A hole in a
 * rectangle goes through its whole run; one in a warped zone shows the zone below.
 */
export interface ZoneRun {
  warped: boolean;
  zones: VideoZone[];
}

export function zoneRuns(ordered: readonly VideoZone[]): ZoneRun[] {
  const runs: ZoneRun[] = [];
  for (const zone of ordered) {
    const warped = zone.geometryMode !== 'transform';
    const last = runs.at(-1);
    if (last?.warped === warped) last.zones.push(zone);
    else runs.push({ warped, zones: [zone] });
  }
  return runs;
}
