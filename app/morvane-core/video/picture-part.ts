import type { VideoLayout, VideoPlay, VideoZone } from '../../bridge/requests/video';
import type { Size } from './box';

/** Which part of the video a zone shows, and where in the zone's picture that lies. */
export interface PicturePart {
  /** In pixels of the video. */
  sx: number;
  sy: number;
  sw: number;
  sh: number;
  /** In units of the zone's picture, which is black elsewhere. */
  dx: number;
  dy: number;
  dw: number;
  dh: number;
}

/** Fits a video into a box. */
function fitSourceRect(
  { width: sw, height: sh }: Size,
  target: Size,
  fitMode: VideoZone['fitMode'],
): PicturePart {
  const whole = { sx: 0, sy: 0, sw, sh };
  const filled = { dx: 0, dy: 0, dw: target.width, dh: target.height };
  if (fitMode === 'stretch') return { ...whole, ...filled };

  const { width, height } = target;
  const isWider = sw * height > width * sh;
  if (fitMode === 'fill') {
    const [across, down] = isWider ? [(sh * width) / height, sh] : [sw, (sw * height) / width];
    return { sx: (sw - across) / 2, sy: (sh - down) / 2, sw: across, sh: down, ...filled };
  }
  const [dw, dh] = isWider ? [width, (sh * width) / sw] : [(sw * height) / sh, height];
  return { ...whole, dx: (width - dw) / 2, dy: (height - dh) / 2, dw, dh };
}

/**
 * What a zone shows whose picture is as large as `target`. As a video wall, the output has one
 * picture, and each zone the part that lies below its rectangle; null when that is black.
 */
export function picturePart(
  video: Size,
  { layout, playbackMode }: { layout: VideoLayout; playbackMode: VideoPlay['playbackMode'] },
  zone: VideoZone,
  target: Size,
): PicturePart | null {
  if (playbackMode !== 'video-wall') return fitSourceRect(video, target, zone.fitMode);

  const wall = fitSourceRect(video, layout, 'fit');
  const left = Math.max(zone.x, wall.dx);
  const top = Math.max(zone.y, wall.dy);
  const width = Math.min(zone.x + zone.width, wall.dx + wall.dw) - left;
  const height = Math.min(zone.y + zone.height, wall.dy + wall.dh) - top;
  if (width <= 0 || height <= 0) return null;
  return {
    sx: ((left - wall.dx) * video.width) / wall.dw,
    sy: ((top - wall.dy) * video.height) / wall.dh,
    sw: (width * video.width) / wall.dw,
    sh: (height * video.height) / wall.dh,
    dx: ((left - zone.x) / zone.width) * target.width,
    dy: ((top - zone.y) / zone.height) * target.height,
    dw: (width / zone.width) * target.width,
    dh: (height / zone.height) * target.height,
  };
}
