/*
 * Checks the arithmetic between a stored video layout and what is drawn: the order of zones and
 * masks, the part of the video that a zone shows, the bending of a mesh and the outlines of masks.
 * Small builders make complete zones, masks and layouts, and a test passes just the fields that
 * matter to it. The functions are called with plain data and their results compared as numbers or
 * joined ids, so no canvas or display is needed. Changes of resolution are checked as a round trip
 * through the editor's defaults.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { VideoLayout, VideoMask, VideoZone } from '../../bridge/requests/video';
import { defaultVideoOutput, defaultVideoZone } from '../settings/defaults';
import { activeMasksForZone, orderedVisibleZones, zoneRuns } from './layer-order';
import { maskOutline } from './mask-outline';
import { ensureVideoDefaults, withResolution } from './outputs';
import { picturePart } from './picture-part';
import { affineTransform, precomputeWarpTriangles } from './warp';

const zone = (id: string, fields: Partial<VideoZone> = {}) => ({
  ...defaultVideoZone(),
  id,
  ...fields,
});
const mask = (id: string, fields: Partial<VideoMask> = {}): VideoMask => ({
  id,
  name: id,
  x: 0,
  y: 0,
  width: 200,
  height: 100,
  opacity: 100,
  visible: true,
  shape: 'rectangle',
  points: [],
  closed: true,
  ...fields,
});
const layout = (fields: Partial<VideoLayout>): VideoLayout => ({
  width: 1920,
  height: 1080,
  zones: [],
  masks: [],
  layers: [],
  ...fields,
});
/**
 * The type comes from the first letter, so the id of a mask in a stack must not begin with "z".
 */
const layers = (...texts: string[]) =>
  texts.map((id) => ({ id, type: id.startsWith('z') ? ('zone' as const) : ('mask' as const) }));
const idsOf = (items: readonly { id: string }[]) => items.map(({ id }) => id).join(' ');

test('zones lie as the stack says, and each is cut by the masks below it', () => {
  const inner = mask('own', { x: 10, y: 10 });
  const zones = [
    zone('z1', { zIndex: 9 }),
    zone('z2', { x: 100, y: 200, masks: [inner] }),
    zone('z3', { visible: false }),
    zone('z4', { zIndex: 1 }),
  ];
  const masks = [mask('a'), mask('b'), mask('c', { visible: false })];

  // The stack is told from bottom to top. `z2` is in it twice and its lower place counts, so `b`
  // lies above it and doesn't cut it. `z4` is missing from the stack and comes out on top.
  const stacked = layout({ zones, masks, layers: layers('a', 'z2', 'c', 'b', 'z1', 'z2') });
  assert.equal(idsOf(orderedVisibleZones(stacked)), 'z2 z1 z4');
  const masksOf = (where: VideoLayout) =>
    zones.map((one) => idsOf(activeMasksForZone(where, one))).join(', ');
  // Even the hidden `z3` gets an answer, but the hidden mask `c` is in none.
  assert.equal(masksOf(stacked), 'a b, a own, a b, a b');
  // A zone's own mask is placed from the zone's corner: 100 + 10 and 200 + 10 on the output.
  const own = activeMasksForZone(stacked, zones[1] as VideoZone)[1];
  assert.deepEqual([own?.x, own?.y], [110, 210]);

  // Without a stack, zones keep the order of the list whatever their `zIndex`, and the visible
  // masks of the output cut them all.
  const unstacked = layout({ zones, masks });
  assert.equal(idsOf(orderedVisibleZones(unstacked)), 'z1 z2 z4');
  assert.equal(masksOf(unstacked), 'a b, a b own, a b, a b');
});

test('in another resolution zones and masks keep their share, and the way back gives the old numbers', () => {
  const half = { y: 0, width: 1920, height: 1080 };
  const wall = {
    ...defaultVideoOutput(),
    resolution: '3840x1080',
    zones: [
      zone('left', { x: 0, ...half }),
      zone('right', { x: 1920, ...half }),
      zone('third', { x: 1280, y: 7, width: 1280, height: 333 }),
    ],
    masks: [mask('logo', { x: 3300, y: 20 })],
  };
  // Rounds only for the comparison; the zone `third` really begins at 426.67 after the change, and
  // that fraction is needed for the way back.
  const placesOf = ({ zones, masks }: Pick<VideoLayout, 'zones' | 'masks'>) =>
    [...zones, ...masks].map(({ x, y, width, height }) => [x, y, width, height].map(Math.round));
  const home = withResolution(wall, '1280x720');
  assert.deepEqual(placesOf(home), [
    [0, 0, 640, 720],
    [640, 0, 640, 720],
    [427, 5, 427, 222],
    [1100, 13, 67, 67],
  ]);
  // The editor brings what it is given into order each time that it is opened.
  const [kept = home] = ensureVideoDefaults([home]);
  // The detour over 1366x768 gives uneven fractions. The exact comparison below holds only because
  // values within a millionth of a whole number are made whole, and because the defaults neither
  // round nor move a zone that fits.
  const back = withResolution(withResolution(kept, '1366x768'), wall.resolution);
  assert.deepEqual([back.zones, back.masks], [wall.zones, wall.masks]);
});

// Only neighbours are joined: `z4` stays apart from `z0` and `z1`, since drawing it with them
// would put it below the bent zones.
test('rectangles in a row are drawn together', () => {
  const modes = ['transform', 'transform', 'mesh3', 'vertex', 'transform'] as const;
  const runs = zoneRuns(modes.map((geometryMode, i) => zone(`z${i}`, { geometryMode })));
  assert.deepEqual(
    runs.map(({ warped, zones }) => [warped, idsOf(zones)]),
    [
      [false, 'z0 z1'],
      [true, 'z2 z3'],
      [false, 'z4'],
    ],
  );
});

test('a zone shows its part of the video', () => {
  const video = { width: 1920, height: 1080 };
  const wide = { width: 2000, height: 500 };
  const square = { width: 1000, height: 1000 };
  const [left, bars] = [zone('l', { width: 960 }), zone('b', { height: 200 })];
  const wall = { layout: layout({}), playbackMode: 'video-wall' } as const;
  // Outside a video wall the zone's rectangle doesn't matter, just its `fitMode` and the size of
  // the target.
  const each = { layout: layout({}), playbackMode: 'duplicate-zones' } as const;
  const fill = zone('f', { fitMode: 'fill' });
  const stretch = zone('s', { fitMode: 'stretch' });
  // The numbers are sx, sy, sw, sh, dx, dy, dw, dh. For "fill", a square of 1080 is cut from the
  // middle, (1920 - 1080) / 2 = 420 from the left. For "wall with bars", 2000 × 500 becomes 1920 ×
  // 480 with bars of 300 above and below; the zone `bars` ends at 200 and so shows nothing.
  const cases: [name: string, part: ReturnType<typeof picturePart>, expected: number[] | null][] = [
    ['fit', picturePart(video, each, left, square), [0, 0, 1920, 1080, 0, 218.75, 1000, 562.5]],
    ['fill', picturePart(video, each, fill, square), [420, 0, 1080, 1080, 0, 0, 1000, 1000]],
    ['stretch', picturePart(video, each, stretch, square), [0, 0, 1920, 1080, 0, 0, 1000, 1000]],
    ['wall', picturePart(video, wall, left, left), [0, 0, 960, 1080, 0, 0, 960, 1080]],
    ['wall with bars', picturePart(wide, wall, left, left), [0, 0, 1000, 500, 0, 300, 960, 480]],
    ['bars alone', picturePart(wide, wall, bars, bars), null],
  ];
  for (const [name, part, expected] of cases) {
    // `Object.values` follows the order in which the fields were written, so reordering them in
    // `picturePart` would fail here.
    assert.deepEqual(part && Object.values(part), expected, name);
  }
});

test('a picture is bent cell by cell, and not at all when points are missing', () => {
  const grid = (size: number) =>
    Array.from({ length: size ** 2 }, (_, i) => ({
      x: (i % size) / (size - 1),
      y: Math.floor(i / size) / (size - 1),
    }));
  // A side of n points has n - 1 cells, and a cell two triangles: 4 points a side give 3 × 3 × 2 =
  // 18. Nine points don't suit "vertex", which needs four, and "transform" has no mesh.
  for (const [geometryMode, points, triangles] of [
    ['vertex', 2, 2],
    ['mesh3', 3, 8],
    ['mesh4', 4, 18],
    ['vertex', 3, 0],
    ['transform', 2, 0],
  ] as const) {
    const bent = precomputeWarpTriangles({ geometryMode, meshPoints: grid(points) }, 300, 200);
    assert.equal(bent.length, triangles, geometryMode);
    for (const triangle of bent) {
      // Corners in their usual places leave the picture as it is.
      const map = affineTransform(triangle)?.map((value) => Math.round(value * 1e6) / 1e6 + 0);
      assert.deepEqual(map, [1, 0, 0, 1, 0, 0]);
    }
  }
  // The first point lies left of the output and is held at its edge: x becomes 0, and y is 0.5 ×
  // 200 = 100.
  const [corner] = precomputeWarpTriangles(
    { geometryMode: 'vertex', meshPoints: [{ x: -1, y: 0.5 }, ...grid(2).slice(1)] },
    300,
    200,
  );
  assert.deepEqual(corner?.dst[0], { x: 0, y: 100 });
});

test('masks have the shapes of their boxes', () => {
  const box = { x: 0, y: 0, width: 200, height: 100 };
  const corners = [
    { x: 0, y: 0 },
    { x: 1, y: 0 },
    { x: 0.5, y: 1 },
  ];
  const pointsOf = (fields: Partial<VideoMask>) => {
    const outline = maskOutline(mask('m', fields), box);
    return outline?.ellipse ? 'ellipse' : (outline?.points.map(({ x, y }) => [x, y]) ?? null);
  };
  // Outer and inner corners take turns. The second one lies at -54° with a radius of 0.5 × 0.43 =
  // 0.215, so x is (0.5 + 0.588 × 0.215) × 200, about 125.275.
  const star = pointsOf({ shape: 'star' });
  assert.deepEqual(
    Array.isArray(star) && star.map((point) => point.map((at) => Number(at?.toFixed(3)))),
    [
      [100, 0],
      [125.275, 32.606],
      [195.106, 34.549],
      [140.895, 56.644],
      [158.779, 90.451],
      [100, 71.5],
      [41.221, 90.451],
      [59.105, 56.644],
      [4.894, 34.549],
      [74.725, 32.606],
    ],
  );
  assert.equal(pointsOf({ shape: 'ellipse' }), 'ellipse');
  assert.deepEqual(pointsOf({ shape: 'polygon', points: corners }), [
    [0, 0],
    [200, 0],
    [100, 100],
  ]);
  // An open line has no outline even with three points, and two points have none even when closed.
  assert.equal(pointsOf({ shape: 'polygon', points: corners, closed: false }), null);
  assert.equal(pointsOf({ shape: 'polygon', points: corners.slice(1) }), null);
});
