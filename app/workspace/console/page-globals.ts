/*
 * Puts a set of names on the page's global object, so that the console can read the state of the
 * running services and call some of their functions. Some entries are objects built once, when
 * this is called; others are getters that ask the transport or the mixer at each reading. Both
 * preparation getters go through one helper that turns the transport's list into an object keyed
 * by cue id.
 */
import type { Needs } from '../services';
import { createAudioConfigurations } from './audio-configurations';
import { createControlAuthority } from './control-authority';
import { createPerformanceAuthority } from './performance-authority';
import { createActionRegistry, createConditionRegistry, createTriggerRegistry } from './registries';

/** What the page's console can reach, by these names. What changes is read anew each time. */
export function publishPageGlobals(
  services: Needs<
    | 'bridge'
    | 'clock'
    | 'settings'
    | 'playback'
    | 'transport'
    | 'mixer'
    | 'media'
    | 'control'
    | 'workspaceWindow'
  >,
): void {
  const { bridge, playback, transport, mixer, media, control, workspaceWindow } = services;
  const preparationsBy = <Shown>(shown: (preparation: Preparation) => Shown) =>
    Object.fromEntries(transport.getPreparations().map((each) => [each.cueId, shown(each)]));

  const globals = {
    MorvaneLogic: control.logic,
    MorvaneControlAuthority: createControlAuthority(services),
    MorvaneActionRegistry: createActionRegistry(),
    MorvaneConditionRegistry: createConditionRegistry(),
    MorvaneTriggerRegistry: createTriggerRegistry(),
    MorvaneAudioConfigurationAuthority: {
      ...createAudioConfigurations(services),
      // A call without a reason passes on `console`, so the transport still gets one.
      hardResetAsioRuntime: (reason = 'console') => transport.hardResetAsioRuntime(reason),
      shutdownPlayback: (reason = 'console') => playback.shutdown(reason),
      // Looks only for the name on the bridge; no panel is opened and no driver is asked.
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
    MorvanePerformanceAuthority: createPerformanceAuthority(services),
    getMorvaneLifecycleDebugSnapshot: () => workspaceWindow.getMorvaneLifecycleDebugSnapshot(),
  };
  // Copying descriptors keeps the getters as getters. `Object.assign` would run each of them once
  // and leave the console with the values of that moment.
  Object.defineProperties(globalThis, Object.getOwnPropertyDescriptors(globals));
}

type Preparation = ReturnType<Needs<'transport'>['transport']['getPreparations']>[number];
