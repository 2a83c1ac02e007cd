/*
 * Makes the performance cache and passes the settings on to it. Nothing is configured until
 * configureCaches is called, and a later change of the settings needs another call.
 */
import type { Needs } from '../services';
import type { Caches } from '.';
import { PerformanceCacheManager } from './performance-cache';

export function createCaches(services: Needs<'clock' | 'settings'>): Caches {
  const cache = new PerformanceCacheManager(services.clock);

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
      // What is switched off is emptied as well: without waveformCache, both 'waveform' and
      // 'audioAnalysis' are cleared.
      const off = Object.entries(enabled).filter(([, isOn]) => !isOn);
      if (off.length > 0) cache.clear({ types: off.map(([category]) => category) });
    },
  };
}
