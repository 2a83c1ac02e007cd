import type { VideoLayer, VideoMask, VideoZone } from '../../bridge/requests/video';
import type { ALLOWED_DEVICES } from './network-profiles';

/** The devices, outputs and networks that settings and shows name by an `id`. */

export type { AudioEngine } from '../../bridge/requests/audio-authority';
export type { Point, VideoMask, VideoZone } from '../../bridge/requests/video';

/** An audio output or input. Each list holds exactly one default. */
export interface AudioProfile {
  id: string;
  name: string;
  isDefault: boolean;
  driverType: 'Windows' | 'ASIO';
  /** The chosen device's label; "No Device" when there is none. */
  systemDevice: string;
  /** "default" for the system's own choice, empty for none. */
  systemDeviceId: string;
  /** Hz. */
  sampleRate: number;
  /** Frames. */
  bufferSize: number;
  /** Of an output. */
  outputChannels?: number;
  /** Of an input. */
  inputChannels?: number;
  /** "Ready", "No Device", or what keeps it from being used. */
  status: string;
  /** Missing counts as available. */
  deviceAvailable?: boolean;

  /** The device as the native engine knows it. */
  nativeDeviceId?: string;
  nativeDeviceName?: string;
  deviceName?: string;
  browserDeviceId?: string;
  browserDeviceLabel?: string;
  endpointType?: string;
  endpointName?: string;
  professionalName?: string;
  label?: string;
  /** What cues of older shows may call the profile. */
  legacyDeviceId?: string;
  previousDeviceId?: string;
  legacyDeviceIds?: string[];

  asioDriverName?: string;
  clsid?: string;
  driverIndex?: number;
  path?: string;
  /** What the driver answered when it was last asked. */
  asioProbe?: Record<string, unknown> | null;
  /** As the profile was when the other engine was left, with its device there. */
  underOtherEngine?: AudioProfile;

  requestedSampleRate?: number;
  requestedBufferSize?: number;
  actualSampleRate?: number;
  actualBufferSize?: number;
  /** The latency in milliseconds. Older settings have it under one of these four names. */
  outputLatencyMs?: number;
  outputLatency?: number;
  latencyMs?: number;
  latency?: number;
  driverPreferredBufferSize?: number;
  bitsPerSample?: number;
  playbackFormatProfile?: { sampleRate?: number; [field: string]: unknown };

  /** Chosen in the settings window, not applied yet. */
  pendingConfiguration?: Record<string, unknown> | null;
  configurationDirty?: boolean;
  lastConfigurationRequest?: Record<string, unknown>;
  lastConfigurationResult?: Record<string, unknown>;
  /** ISO time. */
  configuredAt?: string;
  forceReopen?: boolean;
  asioForceReopen?: boolean;
}

/** A projector or screen, and what is shown where on it. */
export interface VideoOutputProfile {
  id: string;
  name: string;
  /** "Display 1", counted as the system does. */
  display: string;
  /** Goes before `display` where an older profile has it. */
  displayId?: string;
  /** "1920x1080". */
  resolution: string;
  /** Hz. */
  refreshRate: number;
  fullscreen: boolean;
  isDefault: boolean;
  status: string;
  deviceAvailable?: boolean;
  zones: readonly VideoZone[];
  masks: readonly VideoMask[];
  /** From the lowest to the topmost. */
  layers: readonly VideoLayer[];
}

/** Where OSC commands, discovery and the status page are served. */
export interface NetworkProfile {
  id: string;
  name: string;
  enabled: boolean;
  isDefault: boolean;
  /** "automatic", or an adapter's id, name or address. */
  adapterId: string;
  /** "auto" for any. */
  localIp: string;
  osc: {
    receive: boolean;
    inputPort: number;
    send: boolean;
    outputHost: string;
    outputPort: number;
  };
  discovery: { enabled: boolean };
  remoteAccess: { enabled: boolean; port: number };
  allowedDevices: {
    mode: typeof ALLOWED_DEVICES.initial;
    manualAllowList: string[];
    trustedDeviceIds: string[];
  };
}

/** A MIDI device that starts cues or gets messages. Empty ids and "None" mean no device. */
export interface MidiProfile {
  id: string;
  name: string;
  enabled: boolean;
  isDefault: boolean;
  inputId: string;
  inputName: string;
  outputId: string;
  outputName: string;
  receive: boolean;
  send: boolean;
}
