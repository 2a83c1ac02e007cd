import { finite, number, text } from '../../bridge/arguments';
import type { NativeStreamStatus } from '../../bridge/requests/audio-devices';
import { LEVEL_RAMP_MS } from '../../bridge/requests/voices';
import type { wasapiRequests } from '../../bridge/requests/wasapi';
import { errorText } from '../../morvane-core/error-text';
import { clampSharedMixerLinearGain as readGain } from '../../morvane-core/sound/levels';
import { readFrame } from '../../morvane-core/sound/passes';
import type { LoadedModule } from '../load-module';
import { type LeasedPcm, withLeasedPcm } from './leased-pcm';
import { MOST_OUTPUTS } from './native/mixer/rate';
import type { WasapiModule } from './native/modules/wasapi-module';
import type { NativeRuntime } from './runtime-gate';

type Requests = typeof wasapiRequests;
type Name = keyof Requests;
type Reply<N extends Name> = ReturnType<Requests[N]['failed']>;

/** The shared output stream and its voices. Whatever happens, each operation answers. */
export type WasapiPlayback = {
  [N in Name]: (...sent: unknown[]) => Reply<N>;
};

interface PlaybackNeeds {
  loaded: LoadedModule<WasapiModule>;
  leasedPcm: LeasedPcm;
  /** Says anew whether the module is the right one. */
  checkRuntime(): NativeRuntime;
}

export function createWasapiPlayback({
  loaded,
  leasedPcm,
  checkRuntime,
}: PlaybackNeeds): WasapiPlayback {
  const { module } = loaded;

  function call(name: Name, sent: unknown[]): NativeStreamStatus {
    const { read, failed, missing, threw }: Operation<Name> = operations[name];
    const failure = (status: string, lastError: string, more?: object): NativeStreamStatus => ({
      ok: false,
      backend: 'wasapi',
      phase: PHASE,
      available: false,
      status,
      lastError,
      ...more,
      ...failed,
    });

    const runtime = checkRuntime();
    if (runtime.nativeBinaryOutdated) {
      return failure('native_binary_outdated', REBUILD, {
        ...NOTHING_PLAYS,
        available: true,
        nativeRuntime: runtime,
        nativeBinaryOutdated: true,
        message: REBUILD,
      });
    }
    if (!module) {
      return failure(missing ?? 'native_module_missing', loaded.error, {
        ...NOTHING_PLAYS,
        message: MISSING,
      });
    }
    const operation = module[name] as ((...args: unknown[]) => NativeStreamStatus) | undefined;
    if (!operation) {
      const coarser = withoutOperation[name];
      if (coarser) return call(...coarser(sent));
      return failure(missing ?? 'error', `The WASAPI module lacks ${name}.`);
    }
    try {
      const [first, ...others] = sent;
      return {
        backend: 'wasapi',
        ...operation(...read(withLeasedPcm(first, leasedPcm), ...others)),
      };
    } catch (error) {
      return failure(threw ?? 'error', errorText(error));
    }
  }

  const playback = Object.keys(operations).map((name) => [
    name,
    (...sent: unknown[]) => call(name as Name, sent),
  ]);
  return Object.fromEntries(playback);
}

interface Operation<N extends Name> {
  /** What a page sent, as the module takes it. */
  read(...sent: unknown[]): Parameters<WasapiModule[N]>;
  /** What all its failures tell, beside the reason. */
  failed?: Omit<Partial<Reply<N>>, 'status'>;
  /** Its own words for a failure. */
  missing?: string;
  threw?: string;
}

const PHASE = 'WASAPI native playback';
const NOTHING_PLAYS = { dormant: true, opened: false, started: false };
const REBUILD =
  'The loaded WASAPI module is not the expected build. Rebuild it before native positions can work.';
const MISSING = 'Native silence buffer writer is unavailable until the WASAPI module is rebuilt.';

const id = (voiceId: unknown) => number(voiceId, 0);
const stream = { read: (): [] => [], failed: NOTHING_PLAYS };
const voice = { read: (voiceId: unknown): [number] => [id(voiceId)] };
const readGains = (row: unknown) => {
  const gains: unknown[] = Array.isArray(row) ? row.slice(0, MOST_OUTPUTS) : [];
  return new Float32Array(gains.map((gain) => readGain(gain, 0)));
};
/** The module checks the samples themselves. */
const pcm = (samples: unknown, rate: unknown, channels: unknown, frames: unknown) =>
  [samples as Float32Array, number(rate, 0), number(channels, 0), number(frames, 0)] as const;

const operations: { [N in Name]: Operation<N> } = {
  nativePlaybackStatus: stream,
  nativePlaybackOpen: { read: (deviceId) => [text(deviceId)], failed: NOTHING_PLAYS },
  nativePlaybackStart: stream,
  nativePlaybackStop: stream,
  nativePlaybackClose: stream,
  nativePlaybackLoadPcmTestBuffer: {
    read: (samples, rate, channels, frames, gain, voiceId) => [
      ...pcm(samples, rate, channels, frames),
      finite(gain, 0),
      id(voiceId),
    ],
    failed: NOTHING_PLAYS,
  },
  nativePlaybackLoadStartupPcmBuffer: {
    read: (samples, rate, channels, frames, gain, voiceId, armPaused, fromFrame) => [
      ...pcm(samples, rate, channels, frames),
      finite(gain, 1),
      id(voiceId),
      Boolean(armPaused),
      readFrame(fromFrame),
    ],
    failed: NOTHING_PLAYS,
  },
  nativePlaybackAppendPcmBuffer: {
    read: (samples, rate, channels, frames, gain, finalize, voiceId, fromFrame) => [
      ...pcm(samples, rate, channels, frames),
      finite(gain, 1),
      finalize !== false,
      id(voiceId),
      readFrame(fromFrame),
    ],
    failed: NOTHING_PLAYS,
  },
  nativePlaybackClearPcmTestBuffer: stream,
  nativePlaybackReleaseVoiceGroup: {
    read: (voiceIds) => [
      Array.isArray(voiceIds) ? voiceIds.map(Number).filter((id) => id > 0) : [],
    ],
    threw: 'native-voice-group-release-exception',
  },
  nativePlaybackPauseVoice: voice,
  nativePlaybackResumeVoice: voice,
  nativePlaybackSeekVoice: { read: (voiceId, seconds) => [id(voiceId), number(seconds, 0)] },
  nativePlaybackGetVoicePosition: { ...voice, failed: { found: false } },
  nativePlaybackSetVoiceGain: { read: (voiceId, gain) => [id(voiceId), readGain(gain)] },
  nativePlaybackSetVoiceStereoGain: {
    read: (voiceId, left, right) => [id(voiceId), readGain(left), readGain(right)],
  },
  nativePlaybackSetVoiceOutputMatrix: {
    read: (voiceId, left, right, rampMs) => [
      id(voiceId),
      readGains(left),
      readGains(right),
      finite(rampMs, LEVEL_RAMP_MS),
    ],
  },
  nativePlaybackSetVoiceEq: { read: (voiceId, band) => [id(voiceId), band ?? {}] },
  nativePlaybackGetVoiceProcessorTelemetry: {
    ...voice,
    failed: { bins: [] },
    missing: 'processor_telemetry_unavailable',
    threw: 'processor_telemetry_exception',
  },
  nativePlaybackDestroyVoice: voice,
  nativePlaybackCleanupFinishedVoices: { read: () => [] },
  nativePlaybackReleaseProjectResources: { read: () => [] },
};

/** How a module that can't route a voice to all outputs still gets its level right. */
const withoutOperation: { [N in Name]?: (sent: unknown[]) => [instead: Name, sent: unknown[]] } = {
  nativePlaybackSetVoiceOutputMatrix([voiceId, left, right]) {
    const [first] = readGains(left);
    const [alone, second] = readGains(right);
    return ['nativePlaybackSetVoiceStereoGain', [voiceId, first ?? 0, second || alone || 0]];
  },
  nativePlaybackSetVoiceStereoGain: ([voiceId, left, right]) => [
    'nativePlaybackSetVoiceGain',
    [voiceId, Math.max(readGain(left, 0), readGain(right, 0))],
  ],
};
