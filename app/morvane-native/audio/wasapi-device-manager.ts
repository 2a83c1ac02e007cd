import type { AnyRecord } from '../../bridge/request';
import type {
  AudioDevice,
  PlaybackFormatProfile,
  WasapiDevices,
  WasapiStatus,
} from '../../bridge/requests/audio-devices';
import {
  createFallbackPlaybackFormatProfile,
  createPlaybackFormatProfile,
} from '../../morvane-core/sound/audio-format-profile';
import { normalizeWasapiDevice } from './audio-device-normalizer';
import type { AudioEngine } from './native/engine/audio-engine';
import type { Endpoint } from './native/sinks/output-devices';

export interface DeviceChange {
  engine: string;
  reason: string;
}

/** The machine's endpoints, as settings and cues name them. */
export class WasapiDeviceManager {
  readonly #engine: AudioEngine;
  #lastDefault: AudioDevice | null = null;
  #lastNativeInspectorSnapshot: AnyRecord | null = null;
  #playbackFormatProfile = createFallbackPlaybackFormatProfile('Tavolen startup fallback.');
  #endNotifications = () => {};

  constructor(engine: AudioEngine) {
    this.#engine = engine;
  }

  getStatus(): WasapiStatus {
    return {
      backend: 'wasapi',
      label: 'Windows WASAPI',
      available: true,
      status: 'ready',
      message: 'The mixer can play.',
      playbackFormatProfile: this.#playbackFormatProfile,
    };
  }

  getPlaybackFormatProfile(): PlaybackFormatProfile {
    return this.#playbackFormatProfile;
  }

  /** Without an endpoint, the one that a page told of last counts, then that of the last scan. */
  refreshPlaybackFormatProfile(given?: AudioDevice | AnyRecord | null): PlaybackFormatProfile {
    const endpoint = given ?? this.#lastNativeInspectorSnapshot ?? this.#lastDefault;
    this.#playbackFormatProfile = createPlaybackFormatProfile(endpoint);
    return this.#playbackFormatProfile;
  }

  updateNativeInspectorSnapshot(snapshot: AnyRecord): PlaybackFormatProfile {
    this.#lastNativeInspectorSnapshot = snapshot;
    return this.refreshPlaybackFormatProfile(snapshot);
  }

  /** Looks up all devices anew. */
  getSnapshot(): WasapiDevices {
    const playbackDevices = this.#list('output');
    const recordingDevices = this.#list('input');
    const flagged = (devices: AudioDevice[]) => devices.find(({ isDefault }) => isDefault) ?? null;
    const defaultPlayback = flagged(playbackDevices) ?? playbackDevices[0] ?? null;
    const missing = this.#engine.stream.missing();
    const playbackFormatProfile = this.refreshPlaybackFormatProfile(defaultPlayback);
    this.#lastDefault = defaultPlayback;
    return {
      status: this.getStatus(),
      playbackDevices,
      recordingDevices,
      defaultPlayback,
      defaultRecording: flagged(recordingDevices),
      awaited: missing ? normalizeWasapiDevice(missing, false) : undefined,
      playbackFormatProfile,
      generatedAt: new Date().toISOString(),
    };
  }

  /** Devices may come and go at any time; the callback hears of it. */
  startNativeAudioDeviceNotifications(callback: (change: DeviceChange) => void): void {
    this.#endNotifications();
    this.#endNotifications = this.#engine.onEndpointsChanged(() =>
      callback({ engine: 'wasapi', reason: 'devices-changed' }),
    );
  }

  stopNativeAudioDeviceNotifications(): void {
    this.#endNotifications();
  }

  #list(direction: Endpoint['direction']): AudioDevice[] {
    const missing = this.#engine.stream.missing();
    // Without an id, the first device that comes is awaited, whichever it is.
    const isAwaited = ({ id }: Endpoint) => missing !== null && ['', id].includes(missing.id);
    return this.#engine
      .endpoints()
      .filter((endpoint) => endpoint.direction === direction)
      .map((endpoint) => normalizeWasapiDevice(endpoint, !isAwaited(endpoint)));
  }
}
