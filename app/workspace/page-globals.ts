/*
 * Puts a set of objects and functions on `globalThis` that lead to the services of the workspace.
 * Functions pass their call on to a service, and getters build their answer from the current state
 * when they are read. Callers therefore need no reference to the services themselves.
 */
import type { Media } from './media';
import type { Needs } from './services';

/**
 * What the page's console and scripts can reach, by these names. The application itself never reads
 * any of it. Members that change while a show runs are read anew each time.
 */
export function publishPageGlobals(
  services: Needs<
    'bridge' | 'playback' | 'transport' | 'mixer' | 'media' | 'control' | 'workspaceWindow'
  >,
): void {
  const { bridge, playback, transport, mixer, media, control, workspaceWindow } = services;
  // Gives an object with one entry a cue, keyed by its id. Should a cue have several preparations,
  // the last one stands.
  const preparationsBy = <Shown>(shown: (preparation: Preparation) => Shown) =>
    Object.fromEntries(transport.getPreparations().map((each) => [each.cueId, shown(each)]));

  const globals = {
    ...control.globals,
    MorvaneAudioConfigurationAuthority: {
      ...transport.configurations,
      hardResetAsioRuntime: (reason = 'console') => transport.hardResetAsioRuntime(reason),
      shutdownPlayback: (reason = 'console') => playback.shutdown(reason),
      // Tells whether the bridge has the panel at all, without opening it.
      hasAsioControlPanel: () => 'openAsioControlPanel' in bridge,
    },
    get MorvaneNativeAudioPreparation() {
      return preparationsBy(({ state, error }) => ({ state, error }));
    },
    get MorvaneNativeAudioHybridPreparation() {
      return preparationsBy(({ plan }) => ({ ...plan }));
    },
    get MorvaneLastWatchdogSnapshot() {
      return mixer.getLastPlaybackSnapshot();
    },
    MorvanePerformanceCache: media.cache,
    MorvanePerformanceAuthority: {
      clearCache: () => media.clearCache(),
      stats: () => media.cache.stats(),
      getOrCreateThumbnail: (...of: Parameters<Media['getOrCreateThumbnail']>) =>
        media.getOrCreateThumbnail(...of),
    },
    getMorvaneLifecycleDebugSnapshot: () => workspaceWindow.getMorvaneLifecycleDebugSnapshot(),
  };
  // Copies the getters as getters. `Object.assign` would read them once and leave the preparations
  // and the snapshot of that moment on the page for good.
  Object.defineProperties(globalThis, Object.getOwnPropertyDescriptors(globals));
}

type Preparation = ReturnType<Needs<'transport'>['transport']['getPreparations']>[number];
