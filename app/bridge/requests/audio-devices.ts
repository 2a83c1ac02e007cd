import type { AnyRecord } from '../request';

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
  installed: boolean;
  playbackEnabled: boolean;
  deviceEnumerationEnabled: boolean;
  nativeModuleLoaded: boolean;
  status: 'ready' | 'native_binary_outdated' | 'native_module_missing' | 'bridge_missing';
  message: string;
  nativeRuntime?: AnyRecord;
  nativeBinaryOutdated?: boolean;
  scanMode?: string;
  phase?: string;
  error?: string | null;
  nativeLoadError?: string | null;
  playbackFormatProfile?: PlaybackFormatProfile;
}

export interface WasapiDevices {
  status?: WasapiStatus | EngineMissing;
  playbackDevices: AudioDevice[];
  recordingDevices: AudioDevice[];
  defaultPlayback: AudioDevice | null;
  defaultRecording: AudioDevice | null;
  playbackFormatProfile?: PlaybackFormatProfile;
  lastNativeInspectorSnapshot?: AnyRecord | null;
  lastError?: string | null;
  generatedAt?: string;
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

/** What both native engines answer about their stream; the modules may tell more. */
export interface NativeStreamStatus {
  /** Names a failure, or is the module's own word. */
  status: string;
  ok?: boolean;
  backend?: 'wasapi' | 'asio';
  phase?: string;
  available?: boolean;
  dormant?: boolean;
  opened?: boolean;
  started?: boolean;
  message?: string;
  /** Not empty: the operation failed. */
  lastError?: string | null;
  error?: string | null;
  nativeRuntime?: AnyRecord;
  nativeBinaryOutdated?: boolean;
  playbackEnabled?: boolean;

  deviceId?: string;
  nativeDeviceId?: string;
  sampleRate?: number;
  pcmSampleRate?: number;
  actualSampleRate?: number;
  currentSampleRate?: number;
  channelCount?: number;
  channels?: number;
  outputChannels?: number;
  bitsPerSample?: number;
  bufferSize?: number;
  latency?: number;
  outputLatency?: number;

  /** Levels are linear, from 0 to 1. */
  nativeMixPeak?: number;
  nativeMixPeakL?: number;
  nativeMixPeakR?: number;
  nativeMixRms?: number;
  nativeMixRmsL?: number;
  nativeMixRmsR?: number;
  nativeMeterLevel?: number;
  nativeMeterPeakHold?: number;
  nativeOutputLevels?: number[];
  nativeOutputChannelLevels?: number[];
  nativeMixedVoiceCount?: number;
  /** How often sound came too late for the device. */
  nativeGapCount?: number;
  nativeMixerStatus?: string;
  nativeMixerMode?: string;

  nativeVoiceContainerStatus?: string;
  voiceContainerStatus?: string;
  pcmTestBufferLoaded?: boolean;
  pcmWriterStatus?: string;
}

export interface AsioStatus extends NativeStreamStatus {
  label?: string;
  drivers?: AsioDriver[];
  playbackAvailable?: boolean;
  persistentCallbackAvailable?: boolean;
  driverOpenAvailable?: boolean;
  capabilityProbeAvailable?: boolean;
  controlPanelAvailable?: boolean;
  safeMode?: true;
  loadedFrom?: string | null;
  buildInfo?: AnyRecord;
  outputFoundation?: AsioOutputFoundation;
  streamStarted?: boolean;
  buffersCreated?: boolean;
  driverName?: string;
  callbackCount?: number;
  nonZeroWriteCount?: number;
  outputCount?: number;
  inputCount?: number;
  inputChannels?: number;
  inputLatency?: number;
  driverSampleRate?: number;
  actualBufferSize?: number;
  bufferPreferred?: number;
}

export interface AsioOutputPair {
  label: string;
  leftOutputIndex: number;
  rightOutputIndex: number;
  leftOutputNumber: number;
  rightOutputNumber: number;
}

export interface AsioStereoOutputMap extends Omit<AsioOutputPair, 'label'> {
  backend: 'asio';
  mode: string;
  requestedBus: string;
  outputCount: number;
  stereoReady: boolean;
  pairCount: number;
  outputPairs: AsioOutputPair[];
  physicalPair: string;
  routingActive: true;
  cueAudioEnabled: true;
  note: string;
}

/** The outputs that a driver offers. */
export interface AsioOutputFoundation {
  backend: 'asio';
  phase: string;
  ok: boolean;
  status: string;
  driverName: string;
  driverIndex?: number;
  clsid: string;
  inputCount: number;
  outputCount: number;
  sampleRate: number;
  bufferSize: number;
  stereoOutputMap: AsioStereoOutputMap;
  persistentDriverLifecycle: true;
  opensOnSilentStreamStart: false;
  opensOnPersistentCallbackStart: true;
  cueAudioEnabled: true;
  safeMode: true;
  note: string;
}

/** What a native engine's operation answers when nobody is there to carry it out. */
export interface EngineMissing {
  ok: false;
  backend: 'wasapi' | 'asio';
  status: 'bridge_missing';
  available: false;
  message: string;
  error: string;
  lastError: string;
}

export const engineMissing =
  (backend: 'wasapi' | 'asio') =>
  (message: string): EngineMissing => ({
    ok: false,
    backend,
    status: 'bridge_missing',
    available: false,
    message,
    error: message,
    lastError: message,
  });
