import { type AnyRecord, type Result, request } from '../request';

/** One endpoint of the machine that plays or records. */
export interface AudioDevice {
  id: string;
  name: string;
  deviceName: string;
  endpointName: string;
  endpointType: string;
  professionalName: string;
  kind: string;
  backend: string;
  isDefault: boolean;
  isInput: boolean;
  isOutput: boolean;
  channelCount: number;
  sampleRate: number;
  bitsPerSample: number;
  validBitsPerSample: number;
  blockAlign: number;
  avgBytesPerSec: number;
  channelMask: number;
  /** 3 is IEEE float. */
  formatTag: number;
  formatType: string;
  /** 1 for an active endpoint. */
  state: number;
  stateText: string;
  canOpenShared: boolean;
  canOpenExclusive: boolean;
  sharedSupport: string;
  exclusiveSupport: string;
  recommendedBackend: string;
  warning: string;
  mixFormat: AnyRecord | null;
  capability: AnyRecord | null;
  /** The device as the native module reports it. */
  raw: AnyRecord;
}

/** At which rate, depth and channel count the selected output plays. */
export interface PlaybackFormatProfile {
  ok: true;
  source: 'fallback' | 'native-inspector';
  backend: string;
  activePlaybackEngine: string;
  safePlaybackMode: boolean;
  sampleRate: number;
  bitDepth: number;
  /** Always 2; the device's own count is `nativeChannelCount`. */
  channelCount: number;
  nativeChannelCount: number;
  formatTag: string;
  shareMode: string;
  recommendation: string;
  deviceId: string;
  deviceName: string;
  message: string;
  fallbackReason?: string;
}

export interface WasapiStatus {
  backend: 'wasapi';
  label: string;
  available: boolean;
  status: string;
  message: string;
  playbackFormatProfile: PlaybackFormatProfile;
}

export interface WasapiDevices {
  status?: WasapiStatus;
  playbackDevices: AudioDevice[];
  recordingDevices: AudioDevice[];
  defaultPlayback: AudioDevice | null;
  defaultRecording: AudioDevice | null;
  /** Cues run on in silence until this device is back. Any will do when it has no id. */
  awaited?: AudioDevice | undefined;
  playbackFormatProfile?: PlaybackFormatProfile;
  generatedAt?: string;
  /** Why nobody could look for them. */
  lastError?: string;
}

export interface AsioDriver {
  driverIndex: number;
  name: string;
  clsid: string;
  path: string;
  status: string;
  id?: string;
}

export interface NativeAudioCatalog {
  wasapi: WasapiDevices;
  asioDrivers: AsioDriver[];
  /** Why the devices were looked up. */
  reason: string;
  generatedAt: string;
}

export const audioDeviceRequests = {
  getWasapiDevices: request<WasapiDevices>((lastError) => ({
    playbackDevices: [],
    recordingDevices: [],
    defaultPlayback: null,
    defaultRecording: null,
    lastError,
  }))('morvane-audio:get-wasapi-devices', () => []),
  refreshNativeAudioDeviceCatalog: request<
    Result<NativeAudioCatalog & { changed: boolean; signature: string }>
  >()('morvane-audio:refresh-native-device-catalog', () => []),
};
