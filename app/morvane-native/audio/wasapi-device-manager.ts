import type { AnyRecord, Result } from '../../bridge/request';
import type {
  AudioDevice,
  PlaybackFormatProfile,
  WasapiDevices,
  WasapiStatus,
} from '../../bridge/requests/audio-devices';
import { errorText } from '../../morvane-core/error-text';
import {
  createFallbackPlaybackFormatProfile,
  createPlaybackFormatProfile,
} from '../../morvane-core/sound/audio-format-profile';
import type { LoadedModule } from '../load-module';
import { normalizeWasapiDevice } from './audio-device-normalizer';
import type { LeasedPcm } from './leased-pcm';
import { createLtcOutput, type LtcOutput } from './ltc-output';
import type { DeviceChange, WasapiModule } from './native/modules/wasapi-module';
import { type NativeRuntime, verifyNativeRuntime } from './runtime-gate';
import { createVoiceOrders, type VoiceOrders } from './voice-orders';
import { createWasapiPlayback, type WasapiPlayback } from './wasapi-playback';

type DeviceQuestion =
  | 'listPlaybackDevices'
  | 'listRecordingDevices'
  | 'getDefaultPlaybackDevice'
  | 'getDefaultRecordingDevice';

type Notifying =
  | ReturnType<WasapiModule['startNativeAudioDeviceNotifications']>
  | { ok: false; wasapiNotifications: false; asioNotifications: false; error: string };

/** The endpoints of the machine, and what plays on one of them. */
export class WasapiDeviceManager {
  readonly playback: WasapiPlayback;
  readonly orders: VoiceOrders;
  readonly ltc: LtcOutput;
  readonly #loaded: LoadedModule<WasapiModule>;
  /** Whether the module is the right one, as the last operation on the stream found it. */
  #runtime: NativeRuntime;
  /** What was wrong with the last device operation that failed, also when later ones went well. */
  #lastError: string | null;
  #lastSnapshot: WasapiDevices | null = null;
  #lastNativeInspectorSnapshot: AnyRecord | null = null;
  #playbackFormatProfile = createFallbackPlaybackFormatProfile('Tavolen startup fallback.');

  constructor(loaded: LoadedModule<WasapiModule>, leasedPcm: LeasedPcm) {
    this.#loaded = loaded;
    this.#lastError = loaded.error;
    this.#runtime = verifyNativeRuntime(loaded);
    this.orders = createVoiceOrders(loaded);
    this.ltc = createLtcOutput('WASAPI', loaded.module);
    this.playback = createWasapiPlayback({
      loaded,
      leasedPcm,
      checkRuntime: () => {
        this.#runtime = verifyNativeRuntime(loaded);
        return this.#runtime;
      },
    });
  }

  getStatus(): WasapiStatus {
    const loaded = this.#loaded.module !== null;
    const runtime = this.#runtime;
    return {
      backend: 'wasapi',
      label: 'Windows WASAPI',
      available: loaded,
      installed: loaded,
      deviceEnumerationEnabled: loaded,
      nativeModuleLoaded: loaded,
      playbackEnabled: Boolean(runtime.runtimeStatus?.playbackEnabled),
      nativeRuntime: runtime,
      nativeBinaryOutdated: runtime.nativeBinaryOutdated,
      scanMode: loaded
        ? 'native_silence_buffer_writer_device_identity_sample_rate_binding'
        : 'native_module_missing',
      phase: runtime.ok ? runtime.expectedPhase : 'The native module must be rebuilt',
      ...describe(runtime),
      error: this.#lastError,
      nativeLoadError: this.#loaded.error,
      playbackFormatProfile: this.#playbackFormatProfile,
    };
  }

  listPlaybackDevicesNative(): AudioDevice[] {
    const endpoints = this.#ask('listPlaybackDevices') ?? [];
    return endpoints.map((endpoint) => normalizeWasapiDevice(endpoint, 'audiooutput'));
  }

  listRecordingDevicesNative(): AudioDevice[] {
    const endpoints = this.#ask('listRecordingDevices') ?? [];
    return endpoints.map((endpoint) => normalizeWasapiDevice(endpoint, 'audioinput'));
  }

  getDefaultPlaybackDeviceNative(): AudioDevice | null {
    const endpoint = this.#ask('getDefaultPlaybackDevice');
    return endpoint && normalizeWasapiDevice({ ...endpoint, isDefault: true }, 'audiooutput');
  }

  getDefaultRecordingDeviceNative(): AudioDevice | null {
    const endpoint = this.#ask('getDefaultRecordingDevice');
    return endpoint && normalizeWasapiDevice({ ...endpoint, isDefault: true }, 'audioinput');
  }

  getPlaybackFormatProfile(): PlaybackFormatProfile {
    return this.#playbackFormatProfile;
  }

  /** Without an endpoint, the one that a page told of last counts, then that of the last scan. */
  refreshPlaybackFormatProfile(given?: AudioDevice | AnyRecord | null): PlaybackFormatProfile {
    const endpoint =
      given ?? this.#lastNativeInspectorSnapshot ?? this.#lastSnapshot?.defaultPlayback;
    try {
      this.#playbackFormatProfile = createPlaybackFormatProfile(endpoint);
    } catch (error) {
      this.#playbackFormatProfile = createFallbackPlaybackFormatProfile(errorText(error));
    }
    return this.#playbackFormatProfile;
  }

  updateNativeInspectorSnapshot(snapshot: AnyRecord): PlaybackFormatProfile {
    this.#lastNativeInspectorSnapshot = snapshot;
    return this.refreshPlaybackFormatProfile(snapshot);
  }

  /** Looks up all devices anew. */
  getSnapshot(): WasapiDevices {
    const playbackDevices = this.listPlaybackDevicesNative();
    const recordingDevices = this.listRecordingDevicesNative();
    const flagged = (devices: AudioDevice[]) => devices.find(({ isDefault }) => isDefault);
    const defaultPlayback =
      this.getDefaultPlaybackDeviceNative() ??
      flagged(playbackDevices) ??
      playbackDevices[0] ??
      null;
    const defaultRecording =
      this.getDefaultRecordingDeviceNative() ?? flagged(recordingDevices) ?? null;
    const playbackFormatProfile = this.refreshPlaybackFormatProfile(defaultPlayback);
    this.#lastSnapshot = {
      status: this.getStatus(),
      playbackDevices,
      recordingDevices,
      defaultPlayback,
      defaultRecording,
      playbackFormatProfile,
      lastNativeInspectorSnapshot: this.#lastNativeInspectorSnapshot,
      lastError: this.#lastError,
      generatedAt: new Date().toISOString(),
    };
    return this.#lastSnapshot;
  }

  /** Devices may come and go at any time; the callback hears of it. */
  startNativeAudioDeviceNotifications(callback: (change: DeviceChange) => void): Notifying {
    const failed = (error: string) =>
      ({ ok: false, wasapiNotifications: false, asioNotifications: false, error }) as const;
    try {
      return (
        this.#loaded.module?.startNativeAudioDeviceNotifications?.(callback) ??
        failed('Native audio device notification bridge unavailable.')
      );
    } catch (error) {
      return failed(errorText(error));
    }
  }

  stopNativeAudioDeviceNotifications(): Result<{ unavailable?: true }> {
    try {
      const stop = this.#loaded.module?.stopNativeAudioDeviceNotifications;
      return stop ? stop() : { ok: true, unavailable: true };
    } catch (error) {
      return { ok: false, error: errorText(error) };
    }
  }

  #ask<Name extends DeviceQuestion>(question: Name): ReturnType<WasapiModule[Name]> | null {
    try {
      const ask = this.#loaded.module?.[question] as
        | (() => ReturnType<WasapiModule[Name]>)
        | undefined;
      return ask?.() ?? null;
    } catch (error) {
      this.#lastError = errorText(error);
      return null;
    }
  }
}

function describe(runtime: NativeRuntime): Pick<WasapiStatus, 'status' | 'message'> {
  if (runtime.ok) {
    return {
      status: 'ready',
      message: 'The native module is verified; native seeking can be tried.',
    };
  }
  if (runtime.nativeBinaryOutdated) {
    return {
      status: 'native_binary_outdated',
      message:
        'The native module is out of date or lacks the expected position-authority signature. Rebuild it before WASAPI audio is tried.',
    };
  }
  return {
    status: 'native_module_missing',
    message: 'The native module has not been built. Playback stays on the standard engine.',
  };
}
