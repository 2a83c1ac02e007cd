import type { Needs } from '../services';
import { makeThumbnail, type ThumbnailOptions } from './thumbnail';

/** What is kept of media files to be quick, here and in the main process. */
export function createPerformanceAuthority({
  bridge,
  clock,
  control,
  media: { cache },
}: Needs<'bridge' | 'clock' | 'control' | 'media'>) {
  return {
    stats: () => cache.stats(),

    /** Drops all of it. */
    async clearCache() {
      const rendererResult = cache.clear();
      const mainResult = await bridge.clearPerformanceCache().catch(() => null);
      control.emit('performance.cache.cleared', { rendererResult, mainResult });
      return { ok: true, rendererResult, mainResult };
    },

    /** One picture of a video as the address of a JPEG; empty when there is none to be had. */
    async getOrCreateThumbnail(source: string, options: ThumbnailOptions = {}): Promise<string> {
      if (!source) return '';
      const key = JSON.stringify([source, options.time ?? 0, options.width ?? 0]);
      const known = cache.get<string>('thumbnail', key);
      if (known) return known;
      const picture = await cache.schedule(
        `thumbnail:${key}`,
        () => makeThumbnail(clock, source, options),
        { required: true },
      );
      if (typeof picture !== 'string') return '';
      return picture && cache.set('thumbnail', key, picture);
    },
  };
}
