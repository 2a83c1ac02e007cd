import type { Display } from '../../platform';
import { coveredPart, hasMiddleOn, overlap, toPixels } from '../../rect';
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

/** More isn't covered when two windows are maximised, and only one has a title bar. */
const HIDDEN_PART = 0.9;

/** `all` has the topmost window first, `asking` the pages of those that stay in front of films. */
export function findSight(
  all: readonly SeenWindow[],
  output: string,
  asking: ReadonlySet<string>,
  display: Display,
): Sight {
  const place = toPixels(display);
  const shown = all.filter(({ system, of, page = '' }) => {
    if (!system.isShown || system.kind === 'panel' || asking.has(page)) return false;
    // The operator's window has the keyboard, and would come forward again at once.
    return (of === 'operator' ? hasMiddleOn : overlap)(place, system.place);
  });
  const film = shown.findIndex(({ page }) => page === output);
  if (film === 0) return 'film';
  const inFront = film > 0 ? shown.slice(0, film) : shown;
  const isOperatorSeen = inFront.some(({ of, system }, at) => {
    const isHidden = inFront
      .slice(0, at)
      .some((other) => coveredPart(system.place, other.system.place) >= HIDDEN_PART);
    return of === 'operator' && !isHidden;
  });
  return isOperatorSeen ? 'operator' : 'others';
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
  if (now) {
    const sight = findSight(now.all, output, pages, display);
    // A window that nobody tells of may cover it.
    return sight === 'film' && !everybody?.seesAll ? 'others' : sight;
  }
  const working = lastUsed && !asking.has(lastUsed) ? [lastUsed] : [];
  return (await isWorkedOn(browser, working, display)) ? 'operator' : 'others';
}
