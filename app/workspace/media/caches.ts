import type { Needs } from '../services';
import type { Caches } from '.';
import { PerformanceCacheManager } from './performance-cache';
import { makeThumbnail } from './thumbnail';

export function createCaches(services: Needs<'bridge' | 'clock' | 'settings' | 'control'>): Caches {
  const { bridge, clock } = services;
  const cache = new PerformanceCacheManager(clock);

  return {
    cache,

    configureCaches() {
      const { cache: chosen, processing } = services.settings.document.performance;
      const enabled = {
        waveform: chosen.waveformCache,
        audioAnalysis: chosen.waveformCache,
        video: chosen.videoCache,
        mediaProbe: chosen.videoCache,
        'video-preparation': chosen.videoCache,
        thumbnail: chosen.thumbnailCache,
      };
      cache.configure({
        maxCacheSizeMb: chosen.maxCacheSizeMb,
        enabled,
        backgroundEnabled: processing.backgroundProcessing,
      });
      const off = Object.entries(enabled).filter(([, isOn]) => !isOn);
      if (off.length > 0) cache.clear({ types: off.map(([category]) => category) });
    },

    async clearCache() {
      const rendererResult = cache.clear();
      const mainResult = await bridge.clearPerformanceCache().catch(() => null);
      services.control.emit('performance.cache.cleared', { rendererResult, mainResult });
      return { ok: true, rendererResult, mainResult };
    },

    async getOrCreateThumbnail(source, options = {}) {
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
