import type { VideoDisplay } from '../../bridge/requests/video';
import { getLocalPath, toFileAddress } from '../../morvane-core/file-address';
import type { Display } from '../../platform/platform';
import { toPixels } from '../../platform/rect';

export function getVideoDisplaySummaries(displays: readonly Display[]): VideoDisplay[] {
  return displays.map((display) => {
    const { id, index, primary } = display;
    const label = `Display ${index}${primary ? ' (Main)' : ''}`;
    return { id, index, label, isPrimary: primary, bounds: toPixels(display) };
  });
}

/** The address at which an output can play the file; empty for what lies in another page alone. */
export function normalizeVideoOutputSrc(src: string): string {
  const path = getLocalPath(src);
  if (path) return toFileAddress(path);
  return /^blob:/i.test(src.trim()) ? '' : src.trim();
}
