import type { AudioDevice, NativeStreamStatus } from '../../../../bridge/requests/audio-devices';
import type { VoiceEq, VoicePosition, VoiceTelemetry } from '../../../../bridge/requests/voices';
import type { ConnectToApplication } from './host';
import type { LtcOperations } from './ltc-operations';
import type { VoiceOrders } from './voice-orders';

/**
 * What `wasapi-device-manager` exports. All answer at once, from memory that they share with the
 * mixer's thread; only open and start wait for the device, 2 s at most.
 *
 * - Success is `ok` true without `lastError`; a refusal has `ok` false and a `lastError`.
 * - PCM is interleaved 32-bit float at 48000 Hz with one or two channels; anything else is refused.
 *   It is copied during the call, except what `shared-samples.ts` has made: that is held where it
 *   lies. So decoded files cost nothing to load.
 */
export interface WasapiModule extends ConnectToApplication, LtcOperations, VoiceOrders {
  getNativeBuildInfo(): { phase: string; signature: string };

  listPlaybackDevices(): EndpointRecord[];
  listRecordingDevices(): EndpointRecord[];
  getDefaultPlaybackDevice(): EndpointRecord | null;
  getDefaultRecordingDevice(): EndpointRecord | null;
  /** Also tells when the devices become known after the start. */
  startNativeAudioDeviceNotifications(callback: (change: DeviceChange) => void): {
    ok: true;
    wasapiNotifications: true;
    asioNotifications: true;
  };
  stopNativeAudioDeviceNotifications(): { ok: true };

  nativePlaybackStatus(): NativeStreamStatus;
  /** An empty id is the default endpoint; the status then names the one that it is. */
  nativePlaybackOpen(deviceId: string): NativeStreamStatus;
  nativePlaybackStart(): NativeStreamStatus;
  /** Voices are held, and go on with the next start. */
  nativePlaybackStop(): NativeStreamStatus;
  nativePlaybackClose(): NativeStreamStatus;

  nativePlaybackLoadPcmTestBuffer(
    pcm: Float32Array,
    sampleRate: number,
    channels: number,
    frameCount: number,
    gain: number,
    voiceId: number,
  ): NativeStreamStatus;
  nativePlaybackLoadStartupPcmBuffer(
    pcm: Float32Array,
    sampleRate: number,
    channels: number,
    frameCount: number,
    gain: number,
    voiceId: number,
    armPaused: boolean,
    fromFrame?: number,
  ): NativeStreamStatus;
  nativePlaybackAppendPcmBuffer(
    pcm: Float32Array,
    sampleRate: number,
    channels: number,
    frameCount: number,
    gain: number,
    finalize: boolean,
    voiceId: number,
    fromFrame?: number,
  ): NativeStreamStatus;
  nativePlaybackClearPcmTestBuffer(): NativeStreamStatus;

  nativePlaybackReleaseVoiceGroup(voiceIds: readonly number[]): NativeStreamStatus;
  nativePlaybackPauseVoice(voiceId: number): NativeStreamStatus;
  nativePlaybackResumeVoice(voiceId: number): NativeStreamStatus;
  nativePlaybackSeekVoice(voiceId: number, seconds: number): NativeStreamStatus;
  nativePlaybackGetVoicePosition(voiceId: number): VoicePosition;
  nativePlaybackDestroyVoice(voiceId: number): NativeStreamStatus;
  nativePlaybackCleanupFinishedVoices(): NativeStreamStatus;
  nativePlaybackReleaseProjectResources(): NativeStreamStatus;

  nativePlaybackSetVoiceGain(voiceId: number, gain: number): NativeStreamStatus;
  nativePlaybackSetVoiceStereoGain(
    voiceId: number,
    left: number,
    right: number,
  ): NativeStreamStatus;
  /** The levels are reached after `rampMs`, 20 when missing. */
  nativePlaybackSetVoiceOutputMatrix(
    voiceId: number,
    left: ArrayLike<number>,
    right: ArrayLike<number>,
    rampMs?: number,
  ): NativeStreamStatus;
  nativePlaybackSetVoiceEq(voiceId: number, eq: Partial<VoiceEq>): NativeStreamStatus;
  nativePlaybackGetVoiceProcessorTelemetry(voiceId: number): VoiceTelemetry;
}

export interface DeviceChange {
  engine: string;
  reason: string;
}

/** One endpoint as the wrapper reads it. */
export type EndpointRecord = Omit<
  AudioDevice,
  'kind' | 'backend' | 'isInput' | 'isOutput' | 'mixFormat' | 'capability' | 'raw'
>;
