import { VIDEO_LIMITS } from '../video/limits';
import { gridSize } from '../video/warp';
import { defaultVideoOutput } from './defaults';
import { readerOfFields, readText } from './field-readers';
import { choice } from './kinds';
import { MOST_PROFILES, withOneDefault } from './profile-list';
import type { Point, VideoMask, VideoOutputProfile, VideoZone } from './profiles';
import { choiceOf, listOf, numberOf, recordOf, sizeOf, textOf } from './stored-values';

/** In Hz. The settings window offers just these: others wouldn't be kept. */
export const REFRESH_RATES = [30, 50, 60, 75, 120, 144] as const;

export const FIT_MODE = choice<VideoZone['fitMode']>('fit', [
  ['fit', 'Fit'],
  ['fill', 'Fill'],
  ['stretch', 'Stretch'],
]);
export const GEOMETRY_MODE = choice<VideoZone['geometryMode']>('transform', [
  ['transform', 'Transform'],
  ['vertex', 'Vertex'],
  ['mesh3', '3 × 3 Mesh'],
  ['mesh4', '4 × 4 Mesh'],
]);
export const MASK_SHAPE = choice<VideoMask['shape']>('rectangle', [
  ['rectangle', 'Rectangle'],
  ['ellipse', 'Ellipse'],
  ['diamond', 'Diamond'],
  ['star', 'Star'],
  ['polygon', 'Pencil'],
]);

/** The video outputs of a stored list, never none. */
export function sanitizeVideoOutputs(list: unknown): VideoOutputProfile[] {
  const fallback = defaultVideoOutput();
  const stored = listOf(list, MOST_PROFILES);
  const outputs = (stored.length > 0 ? stored : [fallback]).map(cleanVideoOutput);
  return withOneDefault(outputs, fallback.id);
}

const readDisplayId = readerOfFields<VideoOutputProfile>({ displayId: readText });

/** Whether its display is connected isn't kept: it was found out on the machine that stored it. */
function cleanVideoOutput(value: unknown, at: number): VideoOutputProfile {
  const { deviceAvailable: _, ...stored } = readDisplayId(value) ?? {};
  const output = { ...defaultVideoOutput(), ...stored };
  const display = textOf(output.display, 'Display 1');
  const resolution = textOf(output.resolution);
  return {
    ...output,
    id: textOf(stored.id, `video-output-${at}`),
    name: textOf(output.name, at === 0 ? 'Main Output' : `Output ${at}`, VIDEO_LIMITS.letters),
    display,
    resolution: /^\d+ *[x×] *\d+$/i.test(resolution) ? resolution.replace('×', 'x') : '1920x1080',
    refreshRate: choiceOf(output.refreshRate, REFRESH_RATES, 60),
    fullscreen: output.fullscreen !== false,
    isDefault: Boolean(output.isDefault),
    status: display.includes('Not Found') ? 'Display Not Found' : 'Ready',
    masks: listOf(output.masks, VIDEO_LIMITS.masks).map(cleanVideoMask),
    zones: listOf(output.zones, VIDEO_LIMITS.zones).map(cleanVideoZone),
    layers: listOf(output.layers, Infinity).flatMap(cleanLayer).slice(0, VIDEO_LIMITS.layers),
  };
}

function cleanLayer(value: unknown): VideoOutputProfile['layers'] {
  const { type, id } = recordOf(value);
  return (type === 'zone' || type === 'mask') && id ? [{ type, id: textOf(id) }] : [];
}

function cleanVideoZone(value: unknown, at: number): VideoZone {
  const zone = recordOf(value);
  const geometryMode = GEOMETRY_MODE.read(zone.geometryMode);
  const meshSize = gridSize(geometryMode);
  const meshPoints = listOf(zone.meshPoints, 16).map(cleanNormalizedPoint);
  return {
    id: textOf(zone.id, `zone-${at}`),
    name: textOf(zone.name, `Zone ${at + 1}`, VIDEO_LIMITS.letters),
    ...cleanBox(zone, VIDEO_LIMITS.zonePixels),
    visible: zone.visible !== false,
    fitMode: FIT_MODE.read(zone.fitMode),
    geometryMode,
    meshRows: meshSize,
    meshCols: meshSize,
    meshPoints: meshPoints.length === meshSize ** 2 ? meshPoints : [],
    masks: listOf(zone.masks, VIDEO_LIMITS.masks).map(cleanVideoMask),
  };
}

function cleanVideoMask(value: unknown, at: number): VideoMask {
  const mask = recordOf(value);
  const shape = MASK_SHAPE.read(mask.shape);
  return {
    id: textOf(mask.id, `mask-${at}`),
    name: textOf(mask.name, `Mask ${at + 1}`, VIDEO_LIMITS.letters),
    ...cleanBox(mask, VIDEO_LIMITS.maskPixels),
    opacity: numberOf(mask.opacity, 100, 0, 100),
    visible: mask.visible !== false,
    shape,
    points: listOf(mask.points, VIDEO_LIMITS.points).map(cleanNormalizedPoint),
    closed: shape !== 'polygon' || mask.closed === true,
  };
}

function cleanBox(box: Record<string, unknown>, smallest: number) {
  return {
    x: numberOf(box.x, 0, 0),
    y: numberOf(box.y, 0, 0),
    width: sizeOf(box.width, 640, smallest),
    height: sizeOf(box.height, 360, smallest),
  };
}

function cleanNormalizedPoint(value: unknown): Point {
  const { x, y } = recordOf(value);
  return { x: numberOf(x, 0, 0, 1), y: numberOf(y, 0, 0, 1) };
}
