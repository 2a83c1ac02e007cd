import { errorText } from '../../../morvane-core/error-text';
import type { Needs } from '../../services';
import {
  type Cue,
  getCueAudioOutput,
  getCueEditorRuntimeModel,
  getDurationSeconds,
} from '../../show-model';
import type { Transport } from '..';
import type { OutputStream } from '../engines/output-stream';
import { ensureNativeHybridDurationForPreparation } from './media-length';
import {
  estimateDecodedBytes,
  getNativeAudioHybridPreparationPlan,
  getWantedSounds,
  type HybridPlan,
  MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES,
} from './preparation-plan';
import type { Preparations, WantedSound } from './preparations';
import { createPrepareInOrder } from './prepare-in-order';
import { type CueToPrepare, createPreparedCues, type PreparedCue } from './prepared-cues';
import {
  collectNativeAudioPreparationCandidates,
  getCuesStartedBy,
  getStarter,
} from './window-candidates';

/** Keeps ready what GO plays next, and no more. */
export interface PreparationWindow
  extends Pick<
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
  /** The cue starts with more than fits into memory, so that none of them is held whole. */
  isForcedBounded(cue: Cue): boolean;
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

  /** What an edit may change of the sound that comes next. */
  function describeNext(): string {
    const { document } = services.settings;
    return JSON.stringify(
      collectNativeAudioPreparationCandidates(services)
        .flat()
        .map((cue) => [
          cue.id,
          cue.file,
          getCueAudioOutput(cue, document),
          getCueEditorRuntimeModel(cue)?.inSeconds,
        ]),
    );
  }

  async function prepareNext(isPast: () => boolean): Promise<void> {
    const next = collectNativeAudioPreparationCandidates(services);
    keepStreamReady(next[0]?.[0]);
    const cues = new Map<string, CueToPrepare>();
    // A group that repeats needs its sounds again before anybody presses GO.
    for (const together of [...launches, ...next]) {
      const areHeard = await Promise.all(together.map(isHeard));
      if (isPast()) return;
      for (const cue of together.filter((_, at) => areHeard[at])) {
        const toPrepare = describe(cue);
        if (toPrepare) cues.set(toPrepare.key, toPrepare);
        // What plays next is prepared anew once its length is known.
        services.media.updateWhenWrittenOver(cue);
      }
    }
    await prepareInOrder([...cues.values()], isPast);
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

  /** Null for one that can't play: GO tells what is wrong. */
  function describe(cue: Cue): CueToPrepare | null {
    const { sampleRate } = stream;
    const plan = getNativeAudioHybridPreparationPlan(cue, sampleRate, isForcedBounded(cue));
    publishPlan(cue, plan);
    const startSeconds = getCueEditorRuntimeModel(cue)?.inSeconds ?? 0;
    try {
      const sounds = getWantedSounds(cue, plan, startSeconds);
      return { key: JSON.stringify(sounds), cue, plan, ...sounds };
    } catch {
      return null;
    }
  }

  function isForcedBounded(cue: Cue): boolean {
    const together = getCuesStartedBy(getStarter(cue, services), services);
    // Nobody waits until lengths are known: those cues may be long.
    const seconds = together.map((one) => getDurationSeconds(one) || Number.POSITIVE_INFINITY);
    const sum = seconds.reduce((sum, one) => sum + one, 0);
    const bytes = estimateDecodedBytes(sum, stream.sampleRate);
    return together.length > 1 && bytes >= MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES;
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
      let known = '';
      function hasChanged(): boolean {
        const before = known;
        known = describeNext();
        return known !== before;
      }
      services.show.onChange((changes) => {
        // Whoever selects a cue again may have written its file anew.
        const isSelected = changes.some(({ what }) => what === 'selection');
        if (hasChanged() || isSelected) schedule(isSelected ? 'cue-selected' : 'cue-edited');
      });
      // Keys, timecode and cues start others without selecting them, and something may follow these.
      let isLooking = false;
      services.playback.onChange(() => {
        if (isLooking) return;
        isLooking = true;
        clock.after(MORVANE_NATIVE_PREPARATION_DEBOUNCE_MS, () => {
          isLooking = false;
          if (hasChanged()) schedule('cue-started', { immediate: true });
        });
      });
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
