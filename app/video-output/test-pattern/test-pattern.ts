import type { TestPattern } from '../../bridge/requests/video';
import type { Clock } from '../../morvane-core/clock';
import { findElement } from '../../page/find-element';
import { oncePerFrame } from '../../page/once-per-frame';
import { createPatternSurfaces } from '../../page/video/pattern-surfaces';
import { showPencilGuide } from './pencil-guide';

/** Shows the newest pattern that the settings window has sent. */
export function createTestPattern(clock: Clock) {
  const surfaces = createPatternSurfaces(findElement('testPattern'), () => drawSoon());
  let pattern: TestPattern | null = null;

  const drawSoon = oncePerFrame(clock, () => {
    if (!pattern) return;
    surfaces.draw(pattern, { width: window.innerWidth, height: window.innerHeight });
    showPencilGuide(pattern);
  });
  window.addEventListener('resize', drawSoon);

  return (next: TestPattern) => {
    pattern = next;
    // The browser loads a font for texts of the page, and this one has none.
    document.fonts.load('16px Inter').then(drawSoon, drawSoon);
  };
}
