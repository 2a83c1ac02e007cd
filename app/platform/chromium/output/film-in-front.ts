import type { Display } from '../../platform';
import { hasMiddleOn, overlap, toPixels } from '../../rect';
import type { DebuggingPipe } from '../browser/debugging-pipe';
import type { SeenWindow } from '../keyboard/everybody';
import type { Keyboard } from '../keyboard/keyboard';
import { isWorkedOn } from '../keyboard/places';

/** What the audience sees on the display of a film that fills it: perhaps a window in front of it. */
export type Sight = 'film' | 'operator' | 'others';

/**
 * Whether the next film on an output comes in front of what covers that. `isFirst`: a GO, or another
 * start, has led to it before all others there. What follows by itself leaves slides where somebody has
 * put them, but no audience sees the operator's window instead of a film.
 */
export function comesForward(sight: Sight, isFirst: boolean): boolean {
  return sight === 'operator' || (isFirst && sight === 'others');
}

/** `all` has the topmost window first, `asking` the pages of those that stay in front of films. */
export function findSight(
  all: readonly SeenWindow[],
  output: string,
  asking: ReadonlySet<string>,
  display: Display,
): Sight {
  const place = toPixels(display);
  const top = all.find(({ system, of, page = '' }) => {
    if (!system.isShown || system.kind === 'panel' || asking.has(page)) return false;
    // The operator's window has the keyboard, and would come forward again at once.
    return (of === 'operator' ? hasMiddleOn : overlap)(place, system.place);
  });
  if (top?.page === output) return 'film';
  return top?.of === 'operator' ? 'operator' : 'others';
}

/** Where the system doesn't tell, somebody may have covered the film. */
export async function lookAtDisplay(
  browser: DebuggingPipe,
  { everybody, asking, lastUsed }: Keyboard,
  output: string,
  display: Display,
): Promise<Sight> {
  const now = await everybody?.look();
  const pages = new Set([...asking].map(({ targetId }) => targetId));
  if (now) return findSight(now.all, output, pages, display);
  const working = lastUsed && !asking.has(lastUsed) ? [lastUsed] : [];
  return (await isWorkedOn(browser, working, display)) ? 'operator' : 'others';
}
