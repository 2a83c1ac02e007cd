/** Where a level stands on a meter: the louder, the more room. */
const SCALE: readonly (readonly [db: number, percent: number])[] = [
  [-60, 0],
  [-36, 30],
  [-24, 55],
  [-18, 68],
  [-12, 80],
  [-6, 90],
  [-3, 96],
  [0, 100],
];

/** Shows a linear level on a `.meter-bar`. */
export function showLevel(bar: HTMLElement, level: number): void {
  bar.style.setProperty('--level', `${masterVuLinearToPct(level).toFixed(1)}%`);
}

/** From 0 for silence to 100 for full level. */
function masterVuLinearToPct(level: number): number {
  const db = 20 * Math.log10(level);
  const above = SCALE.findIndex(([mark]) => mark >= db);
  const [to, from] = [SCALE[above], SCALE[above - 1]];
  if (!to) return 100;
  if (!from) return 0;
  return from[1] + ((db - from[0]) / (to[0] - from[0])) * (to[1] - from[1]);
}
