import { finite, numbers } from '../arguments';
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
import { aboutVoice, type Pcm, positionRequest, telemetryRequest } from './voices';

/** A profile, or why standard playback stays active. */
type FormatReply =
  | PlaybackFormatProfile
  | { ok: false; activePlaybackEngine: string; safePlaybackMode: true; message: string }
  | Failure;

const missing = engineMissing('wasapi');
const formatProfile = request<FormatReply>();
const stream = request<NativeStreamStatus>(missing);
/** Voices are positive whole numbers; 0 is none. */
const named = (voiceId?: number) => voiceId ?? 0;
const about = aboutVoice(named);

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
    ) => [pcm, sampleRate, channels, frameCount, finite(gain, 0), named(nativeVoiceId)],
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
      named(nativeVoiceId),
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
      named(nativeVoiceId),
      fromFrame,
    ],
  ),
  nativePlaybackPauseVoice: stream('morvane-audio:native-playback-pause-voice', about.voice),
  nativePlaybackResumeVoice: stream('morvane-audio:native-playback-resume-voice', about.voice),
  nativePlaybackSeekVoice: stream('morvane-audio:native-playback-seek-voice', about.seek),
  nativePlaybackGetVoicePosition: positionRequest('wasapi')(
    'morvane-audio:native-playback-get-voice-position',
    about.voice,
  ),
  nativePlaybackSetVoiceGain: stream(
    'morvane-audio:native-playback-set-voice-gain',
    (nativeVoiceId?: number, gain?: number) => [named(nativeVoiceId), finite(gain, 1)],
  ),
  nativePlaybackSetVoiceStereoGain: stream(
    'morvane-audio:native-playback-set-voice-stereo-gain',
    (nativeVoiceId?: number, leftGain?: number, rightGain?: number) => [
      named(nativeVoiceId),
      finite(leftGain, 1),
      finite(rightGain, 1),
    ],
  ),
  nativePlaybackSetVoiceOutputMatrix: stream(
    'morvane-audio:native-playback-set-voice-output-matrix',
    about.outputMatrix,
  ),
  nativePlaybackSetVoiceEq: stream('morvane-audio:native-playback-set-voice-eq', about.eq),
  nativePlaybackGetVoiceProcessorTelemetry: telemetryRequest('wasapi')(
    'morvane-audio:native-playback-get-voice-processor-telemetry',
    about.voice,
  ),
  nativePlaybackDestroyVoice: stream('morvane-audio:native-playback-destroy-voice', about.voice),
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
