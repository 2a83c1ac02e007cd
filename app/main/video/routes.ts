import type { VideoDisplay } from '../../bridge/requests/video';
import { getLocalPath, toFileAddress } from '../../morvane-core/file-address';
import type { Display } from '../../platform/platform';

/** Which display a text of the settings means, and which file a picture comes from. */

/** The display with this id, or the one that "Display 2" counts to; never another instead. */
export function getPreferredVideoDisplayStrict(
  route: string,
  displays: readonly Display[],
): Display | undefined {
  const wanted = normalizeVideoRouteValue(route);
  const [, number] = wanted.match(/^display[-\s]*(\d+)$/i) ?? [];
  return displays.find(({ id }) => id === wanted) ?? displays[Number(number) - 1];
}

/** Empty when the text leaves the choice to the system. */
function normalizeVideoRouteValue(route: string): string {
  const text = route.trim();
  return text.toLowerCase() === 'auto' ? '' : text;
}

export function getVideoDisplaySummaries(displays: readonly Display[]): VideoDisplay[] {
  return displays.map(({ id, primary, bounds }, at) => ({
    id,
    index: at + 1,
    label: `Display ${at + 1}${primary ? ' (Main)' : ''}`,
    isPrimary: primary,
    bounds,
  }));
}

/** The address at which an output can play it; empty for what lies in another page alone. */
export function normalizeVideoOutputSrc(src: string): string {
  const path = getLocalPath(src);
  if (path) return toFileAddress(path);
  return /^blob:/i.test(src.trim()) ? '' : src.trim();
}
