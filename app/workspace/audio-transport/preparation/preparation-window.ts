import { errorText } from '../../../morvane-core/error-text';
import type { Needs } from '../../services';
import {
  type Cue,
  getCueAudioOutput,
  getCueEditorRuntimeModel,
  getCueFilePath,
  getDurationSeconds,
} from '../../show-model';
import type { Transport } from '..';
import type { OutputStream } from '../engines/stream';
import { ensureNativeHybridDurationForPreparation } from './media-length';
import {
  estimateDecodedBytes,
  getNativeAudioHybridPreparationPlan,
  getWantedSound,
  type HybridPlan,
  MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES,
} from './preparation-plan';
import type { Preparations } from './preparations';
import { type CueToPrepare, createPreparedCues, type PreparedCue } from './prepared-cues';
import { collectNativeAudioPreparationCandidates } from './window-candidates';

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
  /** The cue starts with more than fits into memory, so that none of them is held whole. */
  isForcedBounded(cue: Cue): boolean;
}

const MORVANE_NATIVE_PREPARATION_DEBOUNCE_MS = 250;
/** The next cue is prepared by then, however slow the first one's disk is. */
const LONGEST_WAIT_MS = 15_000;

export function createPreparationWindow(
  services: Needs<
    'bridge' | 'clock' | 'settings' | 'show' | 'playback' | 'media' | 'control' | 'watchdogLog'
  >,
  preparations: Pick<Preparations, 'ready'>,
  stream: Pick<OutputStream, 'sampleRate' | 'keepReady'>,
): PreparationWindow {
  const { bridge, clock } = services;
  const prepared = createPreparedCues(services, preparations);
  const launches = new Set<{ cues: ReadonlySet<Cue>; isBounded: boolean }>();
  const identities = new WeakMap<Cue, string>();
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
      collectNativeAudioPreparationCandidates(services).map((cue) => [
        cue.id,
        cue.file,
        getCueAudioOutput(cue, document),
        getCueEditorRuntimeModel(cue)?.inSeconds,
      ]),
    );
  }

  async function prepareNext(isPast: () => boolean): Promise<void> {
    const wanted = new Map<string, CueToPrepare>();
    const next = collectNativeAudioPreparationCandidates(services);
    keepStreamReady(next[0]);
    const launched = [...launches].flatMap(({ cues }) => [...cues]);
    for (const cue of [...next, ...launched]) {
      // GO tells what is wrong with the others.
      const toPrepare = (await isSilentFilm(cue)) ? null : await describe(cue).catch(() => null);
      if (isPast()) return;
      if (toPrepare) wanted.set(toPrepare.key, toPrepare);
    }
    for (const one of prepared.all) if (!wanted.has(one.key)) prepared.drop(one);
    for (const toPrepare of wanted.values()) {
      const one = prepared.hold(toPrepare);
      analyseWhenWrittenAnew(one.cue);
      await new Promise<void>((resolve) => {
        const stopWaiting = clock.after(LONGEST_WAIT_MS, resolve);
        one.settled.then(stopWaiting).then(resolve);
      });
      if (isPast()) return;
      if (/PREPARATION_MEMORY_LIMIT/i.test(one.error)) {
        // Nothing is wrong with the file, and what comes later must not take the room either.
        prepared.drop(one);
        const details = { cueId: one.cue.id, key: one.key };
        services.watchdogLog('native-audio-background-memory-pressure-neutralized', details);
        return;
      }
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
    await analyseWhenWrittenAnew(cue);
    return hasSound() === false;
  }

  async function describe(cue: Cue): Promise<CueToPrepare> {
    await ensureNativeHybridDurationForPreparation(services, cue);
    const { sampleRate } = stream;
    const plan = getNativeAudioHybridPreparationPlan(cue, sampleRate, isForcedBounded(cue));
    publishPlan(cue, plan);
    const startSeconds = getCueEditorRuntimeModel(cue)?.inSeconds ?? 0;
    const sound = getWantedSound(cue, plan, startSeconds);
    return { key: JSON.stringify(sound), cue, plan, sound };
  }

  function isForcedBounded(cue: Cue): boolean {
    return [...launches].some(({ cues, isBounded }) => isBounded && cues.has(cue));
  }

  /** The show keeps the plan with the cue. */
  function publishPlan(cue: Cue, nativeAudioPreparationPlan: HybridPlan): void {
    const { mvmedia } = cue;
    const known = JSON.stringify(mvmedia?.nativeAudioPreparationPlan);
    if (!mvmedia || isForcedBounded(cue) || known === JSON.stringify(nativeAudioPreparationPlan))
      return;
    services.show.edit({ unsaved: false }, (write) =>
      write.cue(cue, { mvmedia: { ...mvmedia, nativeAudioPreparationPlan } }),
    );
  }

  /**
   * A file that was written over has another length and another waveform. Once they are known, what
   * plays next is prepared anew.
   */
  async function analyseWhenWrittenAnew(cue: Cue): Promise<void> {
    const file = await bridge.inspectMedia(getCueFilePath(cue));
    if (!file.ok) return;
    const identity = JSON.stringify(file.sourceIdentity);
    const known = identities.get(cue) ?? JSON.stringify(cue.mvmedia?.sourceIdentity);
    identities.set(cue, identity);
    if (known !== identity) {
      await services.media.updateCueDurationFromSource([cue], { unsaved: false });
    }
  }

  return {
    get prepared() {
      return prepared.all;
    },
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
      // Nobody waits until lengths are known: those cues may be long.
      const seconds = cues.map((cue) => getDurationSeconds(cue) || Number.POSITIVE_INFINITY);
      const sum = seconds.reduce((sum, one) => sum + one, 0);
      const bytes = estimateDecodedBytes(sum, stream.sampleRate);
      const isBounded = bytes >= MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES;
      const launch = { cues: new Set(cues), isBounded };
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
