import type { Protocol } from 'devtools-protocol';
import type { Display } from '../platform';

export function toDisplay(screen: Protocol.Emulation.ScreenInfo): Display {
  return {
    id: screen.id,
    label: screen.label,
    primary: screen.isPrimary,
    bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
    workArea: {
      x: screen.availLeft,
      y: screen.availTop,
      width: screen.availWidth,
      height: screen.availHeight,
    },
    scaleFactor: screen.devicePixelRatio,
  };
}
