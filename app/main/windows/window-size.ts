import type { Rect, Size } from '../../platform/platform';

export type ShellWindowKind = 'start' | 'workspace' | 'settings';

/** A side is a share of the work area's side, held within limits. */
type Side = readonly [share: number, least: number, most: number];

interface Rule {
  width: Side;
  height: Side;
  minWidth: Side;
  minHeight: Side;
  /** Stands in for the work area when the desktop can't tell it. */
  fallback: Size;
}

const rules: Record<ShellWindowKind, Rule> = {
  start: {
    width: [0.72, 760, 900],
    height: [0.7, 500, 560],
    minWidth: [0.64, 700, 820],
    minHeight: [0.62, 460, 520],
    fallback: { width: 1280, height: 800 },
  },
  workspace: {
    width: [0.96, 960, 1800],
    height: [0.94, 680, 1000],
    minWidth: [0.88, 900, 1180],
    minHeight: [0.84, 640, 760],
    fallback: { width: 1800, height: 1000 },
  },
  settings: {
    width: [0.8, 820, 980],
    height: [0.82, 560, 680],
    minWidth: [0.7, 720, 820],
    minHeight: [0.68, 500, 560],
    fallback: { width: 1280, height: 800 },
  },
};

/** Where a window opens, in the middle of the work area, and how small it may become. */
export function placeWindow(
  kind: ShellWindowKind,
  workArea: Rect | undefined,
): { bounds: Rect; minSize: Size } {
  const rule = rules[kind];
  const area = workArea ?? { x: 0, y: 0, ...rule.fallback };
  const width = sideWithin(rule.width, area.width);
  const height = sideWithin(rule.height, area.height);
  return {
    bounds: {
      // A window larger than the work area keeps its title bar in sight.
      x: area.x + Math.max(0, Math.floor((area.width - width) / 2)),
      y: area.y + Math.max(0, Math.floor((area.height - height) / 2)),
      width,
      height,
    },
    minSize: {
      width: sideWithin(rule.minWidth, area.width),
      height: sideWithin(rule.minHeight, area.height),
    },
  };
}

function sideWithin([share, least, most]: Side, available: number): number {
  return Math.max(least, Math.min(most, Math.floor(share * available)));
}
