import type { VideoLayout, VideoPlay, VideoZone } from '../../bridge/requests/video';
import type { Size } from '../../morvane-core/video/box';
import type { PicturePart } from '../../morvane-core/video/picture-part';

/** One canvas over the whole window, with the zones that it shows. */
export interface Surface {
  readonly canvas: HTMLCanvasElement;
  draw(frame: Frame): void;
}

/** A frame of the video. Its picture may be smaller than the video. */
export interface Frame {
  readonly picture: HTMLVideoElement | HTMLCanvasElement;
  readonly size: Size;
}

/** What a surface is made for: some zones of an output, a video and a window. */
export interface Scene {
  readonly layout: VideoLayout;
  readonly playbackMode: VideoPlay['playbackMode'];
  readonly zones: readonly VideoZone[];
  readonly masksOf: (zone: VideoZone) => VideoLayout['masks'];
  readonly window: Size;
  readonly video: Size;
}

export function createCanvas({ width, height }: Size): HTMLCanvasElement {
  return Object.assign(document.createElement('canvas'), { width, height });
}

export function contextOf(canvas: HTMLCanvasElement): CanvasRenderingContext2D {
  const context = canvas.getContext('2d');
  if (!context) throw new Error('This machine gives the output no picture to draw on.');
  return context;
}

/** Draws what a zone shows of the video. The zone's picture begins at `x` and `y` of the canvas. */
export function drawPart(
  context: CanvasRenderingContext2D,
  { picture, size }: Frame,
  video: Size,
  { sx, sy, sw, sh, dx, dy, dw, dh }: PicturePart,
  { x, y } = { x: 0, y: 0 },
): void {
  const scale = size.width / video.width;
  const source = [sx * scale, sy * scale, sw * scale, sh * scale] as const;
  context.drawImage(picture, ...source, x + dx, y + dy, dw, dh);
}
