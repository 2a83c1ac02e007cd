import type { AnyRecord } from '../../bridge/request';
import type { NativeStreamStatus } from '../../bridge/requests/audio-devices';
import type { LoadedModule } from '../load-module';
import { EXPECTED_NATIVE_PHASE, EXPECTED_NATIVE_SIGNATURE } from './native/modules/build-info';
import type { WasapiModule } from './native/modules/wasapi-module';

/** Whether the loaded module is the build that this application was made for. */
export interface NativeRuntime extends AnyRecord {
  ok: boolean;
  expectedPhase: string;
  loadedPhase: string;
  expectedSignature: string;
  loadedSignature: string;
  loadedFrom: string | null;
  hasPcmWriterApi: boolean;
  hasStartupPcmApi: boolean;
  hasTransportApi: boolean;
  nativeBinaryOutdated: boolean;
  buildInfo: Partial<ReturnType<WasapiModule['getNativeBuildInfo']>> | null;
  runtimeStatus: NativeStreamStatus | null;
}

/** Runs before every operation on the stream, so it only asks what the module knows at once. */
export function verifyNativeRuntime({ module, from }: LoadedModule<WasapiModule>): NativeRuntime {
  const buildInfo = answerOf(module?.getNativeBuildInfo);
  const runtimeStatus = answerOf(module?.nativePlaybackStatus);
  const loadedPhase = buildInfo?.phase || runtimeStatus?.phase || '';
  const loadedSignature = buildInfo?.signature || '';
  const offers = (...names: (keyof WasapiModule)[]) => names.every((name) => module?.[name]);

  const hasPcmWriterApi = offers('nativePlaybackLoadPcmTestBuffer');
  const hasStartupPcmApi = offers(
    'nativePlaybackLoadStartupPcmBuffer',
    'nativePlaybackAppendPcmBuffer',
  );
  const hasTransportApi = offers(
    'nativePlaybackPauseVoice',
    'nativePlaybackResumeVoice',
    'nativePlaybackSeekVoice',
    'nativePlaybackGetVoicePosition',
  );
  const ok =
    hasPcmWriterApi &&
    hasStartupPcmApi &&
    hasTransportApi &&
    loadedPhase === EXPECTED_NATIVE_PHASE &&
    loadedSignature === EXPECTED_NATIVE_SIGNATURE;
  return {
    ok,
    expectedPhase: EXPECTED_NATIVE_PHASE,
    loadedPhase: loadedPhase || 'unknown',
    expectedSignature: EXPECTED_NATIVE_SIGNATURE,
    loadedSignature: loadedSignature || 'missing',
    loadedFrom: from,
    hasPcmWriterApi,
    hasStartupPcmApi,
    hasTransportApi,
    nativeBinaryOutdated: module !== null && !ok,
    buildInfo,
    runtimeStatus,
  };
}

function answerOf<Answer>(operation: (() => Answer) | undefined): Answer | null {
  try {
    return operation?.() ?? null;
  } catch {
    return null;
  }
}
