import { createPlayback } from '../../app/workspace/playback';
import type { Services } from '../../app/workspace/services';
import { createSettings } from '../../app/workspace/settings';
import { type Cue, createShow, selectOnly } from '../../app/workspace/show-model';
import type { HandClock } from './clock';
import type { Players } from './players';

type Listener = Parameters<Services['control']['onEvent']>[0];

/**
 * Playback with the show and the settings, and around it areas that do what they are asked at once,
 * without page or devices. What a test needs besides, it puts in their place.
 */
export function createQuietAreas(clock: HandClock, players: Players): Services {
  const nothing = () => {};
  const done = async () => {};
  const levels = new Map<Cue, number>();
  const listeners = new Set<Listener>();
  const emit = (name: string, payload: Record<string, unknown>) => {
    for (const listener of listeners) listener({ name, payload, at: clock.now() });
  };
  const world: Pick<Services, 'clock'> = { clock };
  const services = world as Services;
  const others = {
    bridge: { markNativeWasapiAuthorityFailure: done },
    log: nothing,
    watchdogLog: nothing,
    transport: {
      scheduleNativeAudioPreparationCandidates: nothing,
      reserveLaunch: () => nothing,
      ensureAudioRuntimeReady: done,
      invalidateAudioRuntimeReady: nothing,
      closeStream: done,
      getVoice: () => null,
      ...players.transport,
    },
    video: { updateLoop: nothing, closeVideoOutputScreen: nothing, ...players.video },
    media: {
      getCueAudioSrc: (cue: Cue) => cue.file || null,
      getCueVideoOutputSrc: (cue: Cue) => cue.file || null,
      resolveCueEmbeddedAudioState: () => true,
      getCueEditorRuntimeModel: () => null,
      updateSequencePlayheadFromRunningGroup: nothing,
    },
    mixer: {
      refresh: nothing,
      prepareForRelease: done,
      getEffectiveCueSourceMixerDb: (cue: Cue) => levels.get(cue) ?? cue.mixerSourceDb ?? 0,
      setCueSourceMixerDb: (cue: Cue, db: number) => levels.set(cue, db),
      clearRuntimeCueOverrides: nothing,
      activeCueStarted: nothing,
      activeCueStopping: nothing,
      resetMasterVuAndMixerMeters: nothing,
      updateMasterVuFromRunningCues: nothing,
      fades: {
        beginCueFadeIn: nothing,
        armNaturalCueFadeOut: nothing,
        cancelActiveCueTransportFade: nothing,
        rampActiveCueTransportGain: (_active: unknown, _gain: number, seconds: number) =>
          new Promise<boolean>((faded) => {
            clock.after(seconds * 1000, () => faded(true));
          }),
      },
    },
    control: {
      emit,
      emitCue: (name: string, { id, number }: Cue, more?: Record<string, unknown>) =>
        emit(name, { id, number, ...more }),
      onEvent(listener: Listener) {
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
    },
    cueList: {
      confirm: async () => true,
      stopGeneralPreview: nothing,
      showDelayIn: nothing,
      selectCue(cue: Cue | null) {
        const { show } = services;
        show.edit({ unsaved: false }, (write) => write.selection(show.active, selectOnly(cue)));
      },
    },
  };
  return Object.assign(services, others, {
    settings: createSettings(services),
    show: createShow(services),
    playback: createPlayback(services),
  });
}
