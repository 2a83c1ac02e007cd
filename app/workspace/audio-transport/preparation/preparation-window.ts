import { errorText } from '../../../morvane-core/error-text';
import type { Needs } from '../../services';
import {
  type Cue,
  getCueAudioOutput,
  getCueEditorRuntimeModel,
  getDurationSeconds,
} from '../../show-model';
import type { Transport } from '..';
import type { OutputStream } from '../engines/stream';
import { Holdings } from '../voices/holdings';
import { ensureNativeHybridDurationForPreparation } from './media-length';
import {
  estimateDecodedBytes,
  getNativeAudioHybridPreparationPlan,
  getNativePreparationBackgroundKey,
  getNativePreparationLocalPath,
  getWantedSound,
  type HybridPlan,
  MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES,
} from './preparation-plan';
import type { Preparations, WantedSound } from './preparations';
import { collectNativeAudioPreparationCandidates } from './window-candidates';

/** Keeps ready what GO plays next, and no more. */
export interface PreparationWindow
  extends Pick<
    Transport,
    | 'scheduleNativeAudioPreparationCandidates'
    | 'reserveLaunch'
    | 'releaseAllNativeAudioPreparations'
    | 'initializeNativeAudioPreparationAfterProjectLoad'
  > {
  readonly entries: Iterable<PreparationEntry>;
  /** The cue starts with more than fits into memory, so that none of them is held whole. */
  isForcedBounded(cue: Cue): boolean;
  /** All of the cue's file is ready, so that GO needn't wait for it. */
  isHeldWhole(cue: Cue): boolean;
}

export interface PreparationEntry extends Candidate {
  state: 'preparing' | 'ready' | 'failed';
  error: string;
  holdings: Holdings;
  /** Resolves when it is ready or has failed. */
  settled: Promise<void>;
}

interface Candidate {
  /** Cues that play the same share it; a file that is written anew gets another one. */
  key: string;
  cue: Cue;
  plan: HybridPlan;
  sound: WantedSound;
}

const MORVANE_NATIVE_PREPARATION_DEBOUNCE_MS = 250;
/** The next cue is prepared by then, however slow the first one's disk is. */
const LONGEST_WAIT_MS = 15_000;

export function createPreparationWindow(
  services: Needs<
    'bridge' | 'clock' | 'settings' | 'show' | 'playback' | 'media' | 'control' | 'watchdogLog'
  >,
  preparations: Preparations,
  stream: OutputStream,
): PreparationWindow {
  const { bridge, clock } = services;
  const entries = new Map<string, PreparationEntry>();
  const launches = new Set<{ cues: ReadonlySet<Cue>; isBounded: boolean }>();
  const identities = new WeakMap<Cue, string>();
  let passes = 0;
  let stopWaiting = () => {};

  function schedule(reason: string, how?: { immediate?: true }): void {
    passes += 1;
    const pass = passes;
    stopWaiting();
    if (services.show.file.replacing) return;
    stopWaiting = clock.after(how?.immediate ? 0 : MORVANE_NATIVE_PREPARATION_DEBOUNCE_MS, () => {
      run(() => pass !== passes).catch((error) => {
        const details = { reason, error: errorText(error) };
        services.watchdogLog('native-audio-preparation-failed', details);
      });
    });
  }

  async function run(isPast: () => boolean): Promise<void> {
    const wanted = new Map<string, Candidate>();
    const next = collectNativeAudioPreparationCandidates(services);
    keepStreamReady(next[0]);
    const launched = [...launches].flatMap(({ cues }) => [...cues]);
    for (const cue of [...next, ...launched]) {
      // GO tells what is wrong with the others.
      const candidate = await describe(cue).catch(() => null);
      if (isPast()) return;
      if (candidate) wanted.set(candidate.key, candidate);
    }
    for (const [key, { cue, holdings }] of entries) {
      if (wanted.has(key) || [...launches].some(({ cues }) => cues.has(cue))) continue;
      entries.delete(key);
      holdings.end();
    }
    for (const [key, candidate] of wanted) {
      const entry = entries.get(key) ?? prepare(candidate);
      entries.set(key, entry);
      await new Promise<void>((resolve) => {
        const stopWaiting = clock.after(LONGEST_WAIT_MS, resolve);
        entry.settled.then(stopWaiting).then(resolve);
      });
      // What comes later in the show must not take the room of what comes first.
      if (isPast() || /PREPARATION_MEMORY_LIMIT/i.test(entry.error)) return;
    }
  }

  function keepStreamReady(cue: Cue | undefined): void {
    const { document } = services.settings;
    const isNeeded = cue && document.audio.engine !== 'standard';
    stream.keepReady(isNeeded ? getCueAudioOutput(cue, document) : null);
  }

  async function describe(cue: Cue): Promise<Candidate> {
    const identity = await analyseWhenWrittenAnew(cue);
    await ensureNativeHybridDurationForPreparation(services, cue);
    const { sampleRate } = stream;
    const plan = getNativeAudioHybridPreparationPlan(cue, sampleRate, isForcedBounded(cue));
    publishPlan(cue, plan);
    const startSeconds = getCueEditorRuntimeModel(cue)?.inSeconds ?? 0;
    const key = getNativePreparationBackgroundKey(cue, sampleRate, plan, startSeconds);
    const sound = getWantedSound(cue, plan, startSeconds);
    return { key: `${key}::${identity}`, cue, plan, sound };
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

  async function analyseWhenWrittenAnew(cue: Cue): Promise<string> {
    const file = await bridge.inspectMedia(getNativePreparationLocalPath(cue));
    if (!file.ok) throw new Error(file.error);
    const identity = JSON.stringify(file.sourceIdentity);
    const known = identities.get(cue) ?? JSON.stringify(cue.mvmedia?.sourceIdentity);
    identities.set(cue, identity);
    if (known !== identity) {
      await services.media.updateCueDurationFromSource([cue], { unsaved: false });
    }
    return identity;
  }

  function prepare(candidate: Candidate): PreparationEntry {
    const holdings = new Holdings();
    const entry: PreparationEntry = {
      ...candidate,
      state: 'preparing',
      error: '',
      holdings,
      settled: preparations
        .ready(candidate.sound, holdings, { timeoutMs: Number.POSITIVE_INFINITY })
        .then(
          () => tell(entry, 'ready'),
          (error) => tell(entry, 'failed', errorText(error)),
        ),
    };
    tell(entry, 'preparing');
    return entry;
  }

  function tell(entry: PreparationEntry, state: PreparationEntry['state'], error = ''): void {
    if (entry.holdings.ended) return;
    Object.assign(entry, { state, error });
    services.control.emitCue('audio.preparation.state', entry.cue, { state, error });
  }

  return {
    get entries() {
      return entries.values();
    },
    isForcedBounded,
    isHeldWhole(cue) {
      const path = getNativePreparationLocalPath(cue);
      return [...entries.values()].some(
        ({ state, sound }) => state === 'ready' && !sound.range && sound.path === path,
      );
    },

    scheduleNativeAudioPreparationCandidates: schedule,

    reserveLaunch(cues) {
      const bytes = cues.reduce(
        (sum, cue) => sum + estimateDecodedBytes(getDurationSeconds(cue), stream.sampleRate),
        0,
      );
      const isBounded = bytes >= MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES;
      const launch = { cues: new Set(cues), isBounded };
      launches.add(launch);
      return () => void launches.delete(launch);
    },

    async releaseAllNativeAudioPreparations(reason) {
      passes += 1;
      stopWaiting();
      const released = entries.size;
      for (const { holdings } of entries.values()) holdings.end();
      entries.clear();
      // Requests are answered in their order.
      await bridge.getNativeAudioPreparationStats();
      services.watchdogLog('native-audio-preparation-cleared', { reason, released });
    },

    async initializeNativeAudioPreparationAfterProjectLoad() {
      schedule('project-load', { immediate: true });
    },
  };
}
