import type { VideoDisplay } from '../../bridge/requests/video';
import { getLocalPath, toFileAddress } from '../../morvane-core/file-address';
import type { Display } from '../../platform/platform';

export function getVideoDisplaySummaries(displays: readonly Display[]): VideoDisplay[] {
  return displays.map(({ id, index, primary, bounds }) => ({
    id,
    index,
    label: `Display ${index}${primary ? ' (Main)' : ''}`,
    isPrimary: primary,
    bounds,
  }));
}

/** The address at which an output can play the file; empty for what lies in another page alone. */
export function normalizeVideoOutputSrc(src: string): string {
  const path = getLocalPath(src);
  if (path) return toFileAddress(path);
  return /^blob:/i.test(src.trim()) ? '' : src.trim();
}
