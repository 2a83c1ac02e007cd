import type { Rect, Size } from '../../platform/platform';

export type ShellWindowKind = 'start' | 'workspace' | 'settings';

/** A side takes some percent of the work area's side, within limits. */
type Side = readonly [percent: number, least: number, most: number];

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
    width: [72, 760, 900],
    height: [70, 500, 560],
    minWidth: [64, 700, 820],
    minHeight: [62, 460, 520],
    fallback: { width: 1280, height: 800 },
  },
  workspace: {
    width: [96, 960, 1800],
    height: [94, 680, 1000],
    minWidth: [88, 900, 1180],
    minHeight: [84, 640, 760],
    fallback: { width: 1800, height: 1000 },
  },
  settings: {
    width: [80, 820, 980],
    height: [82, 560, 680],
    minWidth: [70, 720, 820],
    minHeight: [68, 500, 560],
    fallback: { width: 1280, height: 800 },
  },
};

/** Some desktops put it above the window's own place. */
const TITLE_BAR = 40;

/** Where a window opens, in the middle of the work area, and how small it may become. */
export function placeWindow(
  kind: ShellWindowKind,
  workArea: Rect | undefined,
): { bounds: Rect; minSize: Size } {
  const rule = rules[kind];
  const area = workArea ?? { x: 0, y: 0, ...rule.fallback };
  // However small the display is, the whole window has to be in sight.
  const widthFor = (side: Side) => Math.min(area.width, sideWithin(side, area.width));
  const heightFor = (side: Side) =>
    Math.min(area.height - TITLE_BAR, sideWithin(side, area.height));
  const [width, height] = [widthFor(rule.width), heightFor(rule.height)];
  return {
    bounds: {
      x: area.x + Math.floor((area.width - width) / 2),
      y: area.y + Math.max(TITLE_BAR, Math.floor((area.height - height) / 2)),
      width,
      height,
    },
    minSize: { width: widthFor(rule.minWidth), height: heightFor(rule.minHeight) },
  };
}

function sideWithin([percent, least, most]: Side, available: number): number {
  return Math.max(least, Math.min(most, Math.floor((percent * available) / 100)));
}
