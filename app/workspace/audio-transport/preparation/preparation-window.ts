import { errorText } from '../../../morvane-core/error-text';
import type { Needs } from '../../services';
import { type Cue, getCueAudioOutput, getCueEditorRuntimeModel } from '../../show-model';
import type { Transport } from '..';
import type { OutputStream } from '../engines/output-stream';
import { type CueDescriber, createCueDescriber } from './describe-cue';
import { ensureNativeHybridDurationForPreparation } from './media-length';
import type { HybridPlan } from './preparation-plan';
import type { Preparations, WantedSound } from './preparations';
import { createPrepareInOrder } from './prepare-in-order';
import { type CueToPrepare, createPreparedCues, type PreparedCue } from './prepared-cues';
import {
  collectNativeAudioPreparationCandidates,
  collectTriggeredCues,
  getCuesStartedBy,
} from './window-candidates';

/** Keeps ready what GO plays next, and what keys, pads, messages and times may start beside it. */
export interface PreparationWindow
  extends Pick<CueDescriber, 'isForcedBounded'>,
    Pick<
      Transport,
      | 'followShow'
      | 'scheduleNativeAudioPreparationCandidates'
      | 'reserveLaunch'
      | 'releaseAllNativeAudioPreparations'
      | 'initializeNativeAudioPreparationAfterProjectLoad'
    > {
  readonly prepared: readonly PreparedCue[];
  /** Whether all of this file is ready, so that nothing more of it has to be read. */
  isWhole(sound: WantedSound): boolean;
}

const MORVANE_NATIVE_PREPARATION_DEBOUNCE_MS = 250;

export function createPreparationWindow(
  services: Needs<
    'bridge' | 'clock' | 'settings' | 'show' | 'playback' | 'media' | 'control' | 'watchdogLog'
  >,
  preparations: Pick<Preparations, 'ready'>,
  stream: Pick<OutputStream, 'sampleRate' | 'keepReady'>,
): PreparationWindow {
  const { bridge, clock } = services;
  const prepared = createPreparedCues(services, preparations);
  const prepareInOrder = createPrepareInOrder(services, prepared);
  const { describe, isForcedBounded } = createCueDescriber(services, stream);
  /** Groups that are to begin again with these cues. */
  const launches = new Set<readonly Cue[]>();
  /** Counts the times that somebody asked what plays next. Only the latest one prepares it. */
  let looks = 0;
  let endDebounce = () => {};

  function schedule(reason: string, how?: { immediate?: true }): void {
    looks += 1;
    const look = looks;
    endDebounce();
    if (services.show.file.replacing) return;
    endDebounce = clock.after(how?.immediate ? 0 : MORVANE_NATIVE_PREPARATION_DEBOUNCE_MS, () => {
      prepareNext(() => look !== looks).catch((error) => {
        const details = { reason, error: errorText(error) };
        services.watchdogLog('native-audio-preparation-failed', details);
      });
    });
  }

  /** What an edit, or news of their files, may change of these sounds. */
  function describeSounds(cues: readonly Cue[]): string {
    const { document } = services.settings;
    return JSON.stringify(
      cues.map((cue) => [
        cue.id,
        cue.file,
        getCueAudioOutput(cue, document),
        getCueEditorRuntimeModel(cue)?.inSeconds,
        cue.durationSeconds,
        cue.mvmedia?.sourceIdentity,
      ]),
    );
  }
  const describeNext = () =>
    describeSounds(collectNativeAudioPreparationCandidates(services).flat());
  const describeTriggered = () =>
    describeSounds(
      services.control.getTriggeredCues().flatMap((cue) => getCuesStartedBy(cue, services)),
    );

  async function prepareNext(isPast: () => boolean): Promise<void> {
    const next = collectNativeAudioPreparationCandidates(services);
    const triggered = collectTriggeredCues(services);
    keepStreamReady(next[0]?.[0] ?? triggered[0]);
    const cues = new Map<string, CueToPrepare>();
    // A group that repeats needs its sounds again before anybody presses GO.
    for (const together of [...launches, ...next]) {
      const areHeard = await Promise.all(together.map(isHeard));
      if (isPast()) return;
      for (const cue of together.filter((_, at) => areHeard[at])) {
        const toPrepare = describe(cue);
        if (!toPrepare) continue;
        publishPlan(cue, toPrepare.plan);
        cues.set(toPrepare.key, toPrepare);
        // What plays next is prepared anew once its length is known.
        services.media.updateWhenWrittenOver(cue);
      }
    }
    await prepareInOrder([...cues.values()], describeEach(triggered), isPast);
  }

  /** One after the other, since of thousands only some fit into memory. */
  function* describeEach(cues: readonly Cue[]): Iterable<CueToPrepare> {
    for (const cue of cues) {
      const isSilent = cue.type === 'Video' && !services.media.resolveCueEmbeddedAudioState(cue);
      const toPrepare = isSilent ? null : describe(cue);
      if (toPrepare) yield toPrepare;
    }
  }

  function keepStreamReady(cue: Cue | undefined): void {
    const { document } = services.settings;
    const isNeeded = cue && document.audio.engine !== 'standard';
    stream.keepReady(isNeeded ? getCueAudioOutput(cue, document) : null);
  }

  /** It is looked at each time, since it may have been written anew with sound. */
  async function isSilentFilm(cue: Cue): Promise<boolean> {
    const hasSound = () => services.media.resolveCueEmbeddedAudioState(cue);
    if (cue.type !== 'Video' || hasSound()) return false;
    await services.media.updateWhenWrittenOver(cue);
    return hasSound() === false;
  }

  /** Whether it has a sound. By then its length is known, by which all that start with it go. */
  async function isHeard(cue: Cue): Promise<boolean> {
    if (await isSilentFilm(cue)) return false;
    const isKnown = ensureNativeHybridDurationForPreparation(services, cue);
    return isKnown.then(() => true).catch(() => false);
  }

  /** The show keeps the plan with the cue. */
  function publishPlan(cue: Cue, nativeAudioPreparationPlan: HybridPlan): void {
    const { mvmedia } = cue;
    const known = JSON.stringify(mvmedia?.nativeAudioPreparationPlan);
    const isForGroup = nativeAudioPreparationPlan.groupForcedBounded;
    if (!mvmedia || isForGroup || known === JSON.stringify(nativeAudioPreparationPlan)) return;
    services.show.edit({ unsaved: false }, (write) =>
      write.cue(cue, { mvmedia: { ...mvmedia, nativeAudioPreparationPlan } }),
    );
  }

  return {
    get prepared() {
      return prepared.all;
    },
    isWhole: (sound) =>
      prepared.all.some(
        ({ isWhole, whole }) =>
          isWhole && whole?.path === sound.path && whole.sampleRate === sound.sampleRate,
      ),
    isForcedBounded,

    followShow() {
      const hasNextChanged = createComparison(describeNext);
      const haveTriggeredChanged = createComparison(describeTriggered);
      let isLooking = false;
      function lookSoon(): void {
        if (isLooking) return;
        isLooking = true;
        clock.after(MORVANE_NATIVE_PREPARATION_DEBOUNCE_MS, () => {
          isLooking = false;
          const hasChanged = [hasNextChanged(), haveTriggeredChanged()].includes(true);
          if (hasChanged) schedule('cue-started', { immediate: true });
        });
      }
      services.show.onChange((changes) => {
        // Whoever selects a cue again may have written its file anew.
        const isSelected = changes.some(({ what }) => what === 'selection');
        if (hasNextChanged() || isSelected) schedule(isSelected ? 'cue-selected' : 'cue-edited');
        else lookSoon();
      });
      // Keys, timecode and cues start others without selecting them, and something may follow these.
      services.playback.onChange(lookSoon);
    },
    scheduleNativeAudioPreparationCandidates: schedule,

    reserveLaunch(cues) {
      const launch = [...cues];
      launches.add(launch);
      return () => void launches.delete(launch);
    },

    async releaseAllNativeAudioPreparations(reason) {
      looks += 1;
      endDebounce();
      const released = prepared.all.length;
      for (const one of prepared.all) prepared.drop(one);
      // Requests are answered in their order.
      await bridge.getNativeAudioPreparationStats();
      services.watchdogLog('native-audio-preparation-cleared', { reason, released });
    },

    async initializeNativeAudioPreparationAfterProjectLoad() {
      schedule('project-load', { immediate: true });
    },
  };
}

/** Returns what says whether the text is another one than the last time. */
function createComparison(describe: () => string): () => boolean {
  let known = describe();
  return () => {
    const before = known;
    known = describe();
    return known !== before;
  };
}
