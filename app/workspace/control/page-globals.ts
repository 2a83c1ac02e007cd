import type { Media } from '../media';
import type { Needs } from '../services';
import type { ControlAuthority } from './control-authority';
import type { MorvaneLogic } from './logic/engine';
import {
  createActionRegistry,
  createConditionRegistry,
  createTriggerRegistry,
} from './logic/registries';

/** What can be reached from the page's console and by scripts, by these names. */
export function publishPageGlobals(
  services: Needs<'cueList' | 'media'>,
  MorvaneLogic: MorvaneLogic,
  MorvaneControlAuthority: ControlAuthority,
): void {
  Object.assign(globalThis, {
    MorvaneLogic,
    MorvaneControlAuthority,
    MorvaneActionRegistry: createActionRegistry(),
    MorvaneConditionRegistry: createConditionRegistry(),
    MorvaneTriggerRegistry: createTriggerRegistry(),
    MorvanePerformanceAuthority: {
      clearCache: () => services.media.clearCache(),
      stats: () => services.media.getCacheStats(),
      getOrCreateThumbnail: (...of: Parameters<Media['getOrCreateThumbnail']>) =>
        services.media.getOrCreateThumbnail(...of),
    },
    getMorvaneLifecycleDebugSnapshot: () => services.cueList.getMorvaneLifecycleDebugSnapshot(),
  });
}
