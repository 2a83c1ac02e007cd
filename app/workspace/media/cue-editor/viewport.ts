/** What of the media the editor shows, and how large. */
export interface Viewport {
  /** 1 shows all of the media. */
  readonly zoom: number;
  /**
   * Where the beginning of the media lies, in pixels from the left side of the view; never
   * positive.
   */
  readonly offsetPx: number;
}

export const WHOLE: Viewport = { zoom: 1, offsetPx: 0 };

const MOST_ZOOM = 12;
/** A zoom up to this counts as none. */
const HARDLY = 1.001;
const MOST_DELTA = 360;

/** The same part of the media, moved so that no gap is left at either side. */
export function clampViewport({ zoom, offsetPx }: Viewport, width: number): Viewport {
  if (zoom <= HARDLY) return WHOLE;
  return { zoom, offsetPx: Math.min(0, Math.max(width - width * zoom, offsetPx)) };
}

export function xOfPercent({ zoom, offsetPx }: Viewport, width: number, percent: number): number {
  return offsetPx + (percent / 100) * width * zoom;
}

export function percentAtX({ zoom, offsetPx }: Viewport, width: number, x: number): number {
  const inView = Math.min(width, Math.max(0, x));
  return Math.min(100, Math.max(0, ((inView - offsetPx) / (Math.max(1, width) * zoom)) * 100));
}

/** What a turn of the wheel means in pixels; `height` is that of the view, for whole pages. */
export function normalizeWheelDelta(
  { deltaY, deltaMode }: Pick<WheelEvent, 'deltaY' | 'deltaMode'>,
  height: number,
): number {
  const unit = [1, 16, Math.max(1, height || 240)][deltaMode] ?? 1;
  return Math.min(MOST_DELTA, Math.max(-MOST_DELTA, deltaY * unit));
}

export interface WheelZoom {
  to: Viewport;
  /** How fast the view gets there: after this time, about two thirds of the way are done. */
  tauMs: number;
}

/**
 * Where a turn of the wheel leads to. It adds to a zoom that is still under way, and what is under
 * the pointer stays there.
 */
export function zoomByWheel(
  now: Viewport,
  target: Viewport,
  width: number,
  x: number,
  delta: number,
): WheelZoom | null {
  const isStep = Math.abs(delta) >= 40;
  const size = isStep ? Math.sign(delta) * Math.min(120, Math.max(72, Math.abs(delta))) : delta;
  const zoom = Math.min(MOST_ZOOM, Math.max(1, target.zoom * 1.18 ** (-size / 100)));
  if (Math.abs(zoom - target.zoom) < 0.0001) return null;
  const inContent = (x - now.offsetPx) / now.zoom;
  const to = clampViewport({ zoom, offsetPx: x - inContent * zoom }, width);
  return { to, tauMs: isStep ? 92 : 48 };
}

/** The view on its way to where the wheel leads, `ms` later. */
export function ease(now: Viewport, { to, tauMs }: WheelZoom, width: number, ms: number): Viewport {
  const share = 1 - Math.exp(-Math.min(34, Math.max(1, ms)) / tauMs);
  const zoom = now.zoom + (to.zoom - now.zoom) * share;
  const offsetPx = now.offsetPx + (to.offsetPx - now.offsetPx) * share;
  const isThere = Math.abs(to.zoom - zoom) < 0.0006 && Math.abs(to.offsetPx - offsetPx) < 0.12;
  return isThere ? to : { zoom, offsetPx: Math.min(0, Math.max(width - width * zoom, offsetPx)) };
}

const RULER_LABELS = 7;

/** The times that the ruler shows, from left to right. */
export function getRulerTexts(viewport: Viewport, width: number, duration: number): string[] {
  return Array.from({ length: RULER_LABELS }, (_, i) => {
    const x = (width * i) / (RULER_LABELS - 1);
    return duration > 0
      ? formatRulerTime((duration * percentAtX(viewport, width, x)) / 100)
      : '--:--';
  });
}

/** "02:05", and "01:02:05" from one hour on. Only a second that is over counts. */
export function formatRulerTime(seconds: number): string {
  const whole = Math.floor(cutMicroseconds(seconds));
  const hours = Math.floor(whole / 3600);
  const parts = [Math.floor(whole / 60) % 60, whole % 60];
  if (hours > 0) parts.unshift(hours);
  return parts.map(twoDigits).join(':');
}

/** "75:00.500": minutes go on counting. */
export function formatPointTime(seconds: number): string {
  const ms = Math.floor(cutMicroseconds(seconds) * 1000 + 1e-6);
  const inMinute = `${twoDigits(Math.floor(ms / 1000) % 60)}.${String(ms % 1000).padStart(3, '0')}`;
  return `${twoDigits(Math.floor(ms / 60_000))}:${inMinute}`;
}

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** A share of a length is hardly ever the very second that is meant. */
function cutMicroseconds(seconds: number): number {
  return Number.isFinite(seconds) ? Math.max(0, Math.round(seconds * 1e6) / 1e6) : 0;
}
