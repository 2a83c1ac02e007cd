import { finite, number, numbers } from '../arguments';
import { type AnyRecord, type Failure, type Result, request } from '../request';
import {
  type EngineMissing,
  engineMissing,
  type NativeAudioCatalog,
  type NativeStreamStatus,
  type PlaybackFormatProfile,
  type WasapiDevices,
  type WasapiStatus,
} from './audio-devices';
import type { Passes } from './passes';
import {
  LEVEL_RAMP_MS,
  type Pcm,
  type VoiceEq,
  type VoicePosition,
  type VoiceTelemetry,
} from './voices';

/** A profile, or why standard playback stays active. */
type FormatReply =
  | PlaybackFormatProfile
  | { ok: false; activePlaybackEngine: string; safePlaybackMode: true; message: string }
  | Failure;

const missing = engineMissing('wasapi');
const formatProfile = request<FormatReply>();
const stream = request<NativeStreamStatus>(missing);
/** Voices are positive whole numbers; 0 is none. */
const voice = (nativeVoiceId?: number): [number] => [nativeVoiceId ?? 0];

export const audioDeviceRequests = {
  getWasapiStatus: request<WasapiStatus | EngineMissing>(missing)(
    'morvane-audio:get-wasapi-status',
    () => [],
  ),
  getWasapiDevices: request<WasapiDevices>((error) => ({
    status: missing(error),
    playbackDevices: [],
    recordingDevices: [],
    defaultPlayback: null,
    defaultRecording: null,
    lastError: error,
  }))('morvane-audio:get-wasapi-devices', () => []),
  refreshNativeAudioDeviceCatalog: request<
    Result<NativeAudioCatalog & { changed: boolean; signature: string }>
  >()('morvane-audio:refresh-native-device-catalog', () => []),
  getPlaybackFormatProfile: formatProfile('morvane-audio:get-playback-format-profile', () => []),
  updateNativeInspectorSnapshot: formatProfile(
    'morvane-audio:update-native-inspector-snapshot',
    (snapshot?: AnyRecord) => [snapshot],
  ),
  refreshPlaybackFormatProfile: formatProfile(
    'morvane-audio:refresh-playback-format-profile',
    () => [],
  ),
};

export const wasapiRequests = {
  nativePlaybackStatus: stream('morvane-audio:native-playback-status', () => []),
  /** An empty id is the default endpoint. */
  nativePlaybackOpen: stream('morvane-audio:native-playback-open', (deviceId?: string) => [
    deviceId ?? '',
  ]),
  nativePlaybackStart: stream('morvane-audio:native-playback-start', () => []),
  nativePlaybackStop: stream('morvane-audio:native-playback-stop', () => []),
  nativePlaybackClose: stream('morvane-audio:native-playback-close', () => []),
  nativePlaybackLoadPcmTestBuffer: stream(
    'morvane-audio:native-playback-load-pcm-test-buffer',
    (
      pcm: Float32Array,
      sampleRate: number,
      channels: number,
      frameCount: number,
      gain?: number,
      nativeVoiceId?: number,
    ) => [pcm, sampleRate, channels, frameCount, finite(gain, 0), ...voice(nativeVoiceId)],
  ),
  /** `fromFrame` says where the sound stands in its file, here and for what is added. */
  nativePlaybackLoadStartupPcmBuffer: stream(
    'morvane-audio:native-playback-load-startup-pcm-buffer',
    (
      pcm: Pcm,
      sampleRate: number,
      channels: number,
      frameCount: number,
      gain?: number,
      nativeVoiceId?: number,
      armPaused?: boolean,
      fromFrame?: number,
    ) => [
      pcm,
      sampleRate,
      channels,
      frameCount,
      finite(gain, 1),
      ...voice(nativeVoiceId),
      Boolean(armPaused),
      fromFrame,
    ],
  ),
  nativePlaybackReleaseVoiceGroup: stream(
    'morvane-audio:native-playback-release-voice-group',
    (voiceIds?: ArrayLike<number>) => [numbers(voiceIds).filter((id) => id > 0)],
  ),
  nativePlaybackAppendPcmBuffer: stream(
    'morvane-audio:native-playback-append-pcm-buffer',
    (
      pcm: Pcm,
      sampleRate: number,
      channels: number,
      frameCount: number,
      gain?: number,
      finalize?: boolean,
      nativeVoiceId?: number,
      fromFrame?: number,
    ) => [
      pcm,
      sampleRate,
      channels,
      frameCount,
      finite(gain, 1),
      finalize !== false,
      ...voice(nativeVoiceId),
      fromFrame,
    ],
  ),
  nativePlaybackPauseVoice: stream('morvane-audio:native-playback-pause-voice', voice),
  nativePlaybackResumeVoice: stream('morvane-audio:native-playback-resume-voice', voice),
  nativePlaybackSeekVoice: stream(
    'morvane-audio:native-playback-seek-voice',
    (nativeVoiceId?: number, seconds?: number) => [...voice(nativeVoiceId), number(seconds, 0)],
  ),
  /** Plays these from now on: from this second of the file, or from where it stands. */
  nativePlaybackSetVoicePasses: stream(
    'morvane-audio:native-playback-set-voice-passes',
    (nativeVoiceId: number, passes: Passes, seconds: number | null) => [
      ...voice(nativeVoiceId),
      passes,
      seconds,
    ],
  ),
  nativePlaybackGetVoicePosition: request<VoicePosition>((error) => ({
    ...missing(error),
    found: false,
  }))('morvane-audio:native-playback-get-voice-position', voice),
  nativePlaybackSetVoiceGain: stream(
    'morvane-audio:native-playback-set-voice-gain',
    (nativeVoiceId?: number, gain?: number) => [...voice(nativeVoiceId), finite(gain, 1)],
  ),
  nativePlaybackSetVoiceStereoGain: stream(
    'morvane-audio:native-playback-set-voice-stereo-gain',
    (nativeVoiceId?: number, leftGain?: number, rightGain?: number) => [
      ...voice(nativeVoiceId),
      finite(leftGain, 1),
      finite(rightGain, 1),
    ],
  ),
  /**
   * Each row has the gains of one side into the outputs, from the first on. They are reached after
   * `rampMs`.
   */
  nativePlaybackSetVoiceOutputMatrix: stream(
    'morvane-audio:native-playback-set-voice-output-matrix',
    (
      nativeVoiceId?: number,
      leftGains?: ArrayLike<number>,
      rightGains?: ArrayLike<number>,
      rampMs?: number,
    ) => [
      ...voice(nativeVoiceId),
      numbers(leftGains),
      numbers(rightGains),
      finite(rampMs, LEVEL_RAMP_MS),
    ],
  ),
  nativePlaybackSetVoiceEq: stream(
    'morvane-audio:native-playback-set-voice-eq',
    (nativeVoiceId?: number, params?: Partial<VoiceEq>) => [...voice(nativeVoiceId), params ?? {}],
  ),
  nativePlaybackGetVoiceProcessorTelemetry: request<VoiceTelemetry>((error) => ({
    ...missing(error),
    bins: [],
  }))('morvane-audio:native-playback-get-voice-processor-telemetry', voice),
  nativePlaybackDestroyVoice: stream('morvane-audio:native-playback-destroy-voice', voice),
  nativePlaybackCleanupFinishedVoices: stream(
    'morvane-audio:native-playback-cleanup-finished-voices',
    () => [],
  ),
  nativePlaybackReleaseProjectResources: stream(
    'morvane-audio:native-playback-release-project-resources',
    () => [],
  ),
  nativePlaybackClearPcmTestBuffer: stream(
    'morvane-audio:native-playback-clear-pcm-test-buffer',
    () => [],
  ),
};
