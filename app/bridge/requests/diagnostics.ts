import { type AnyRecord, opensFileDialog, type Result, request, type Skipped } from '../request';
import type { AsioStatus } from './asio';
import type { AuthorityState } from './audio-authority';
import type { AsioDriver, AudioDevice, WasapiStatus } from './audio-devices';
import type { StoredSettings } from './settings';

export interface DisplayInformation {
  name: string;
  resolution: string;
  refreshRate: number | null;
  scaleFactor: number;
  primary: boolean;
}

export interface SystemDeviceInformation {
  morvaneVersion: string;
  operatingSystem: string;
  cpu: string;
  installedMemoryBytes: number;
  gpuAcceleration: boolean;
  hardwareVideoAcceleration: boolean;
  audio: {
    engine: string;
    device: string;
    sampleRate: number | null;
    bufferSize: number | null;
    outputChannels: number | null;
    inputChannels: number | null;
  };
  displays: DisplayInformation[];
  network: { adapter: string; localIp: string };
}

export interface StartupLatency {
  /** From the request to start a cue to its sound. */
  latencyMs: number;
  engine: string;
  cueId: string;
  cueName: string;
  measuredAt: string;
}

export interface AudioDiagnostics {
  currentEngine: string;
  currentOutputDevice: string;
  currentInputDevice: string;
  sampleRate: number | null;
  bufferSize: number | null;
  outputChannels: number | null;
  inputChannels: number | null;
  playbackStatus: AuthorityState | null;
  playbackStartupLatencyMs: number | null;
  playbackStartupLatency: StartupLatency | null;
  wasapiAvailable: boolean;
  asioAvailable: boolean;
  wasapiDevices: AudioDevice[];
  asioDrivers: AsioDriver[];
  wasapiStatus: Omit<WasapiStatus, 'playbackFormatProfile'> | null;
  asioStatus: AsioStatus | null;
  warnings: string[];
}

export interface VideoDiagnostics {
  gpuAcceleration: boolean;
  hardwareDecoding: boolean;
  renderingDevice: string;
  outputs: {
    name: string;
    display: string;
    resolution: string;
    refreshRate: number | null;
    fullscreen: boolean;
  }[];
  displays: DisplayInformation[];
}

interface UpdateInstaller {
  filePath: string;
  currentVersion: string;
  newVersion: string;
  isOlder: boolean;
}

export interface AboutInfo {
  version: string;
  application: string;
  engine: string;
}

export interface FileAssociation {
  extension: string;
  supported: boolean;
  registered: boolean;
  packaged: boolean;
  command?: string;
}

const done = request<Result>();
/** Skipped while logging is off or the day's file is full. */
export const logged = request<Result<{ path?: string } & Skipped>>();

export const diagnosticsRequests = {
  setAdvancedLogging: request<StoredSettings>()('advanced-set-logging', (enabled: boolean) => [
    enabled === true,
  ]),
  openLogFolder: request<Result<{ path: string }>>()('advanced-open-log-folder', () => []),
  getSystemDeviceInformation: request<Result<{ info: SystemDeviceInformation }>>()(
    'advanced-system-device-info',
    () => [],
  ),
  getAudioDiagnostics: request<Result<{ diagnostics: AudioDiagnostics }>>()(
    'advanced-audio-diagnostics',
    () => [],
  ),
  getVideoDiagnostics: request<Result<{ diagnostics: VideoDiagnostics }>>()(
    'advanced-video-diagnostics',
    () => [],
  ),
  exportDiagnostics: opensFileDialog(
    request<Result<{ path: string }>>()('advanced-export-diagnostics', (snapshot?: AnyRecord) => [
      snapshot ?? {},
    ]),
  ),
  reportPlaybackStartupLatency: request<Result<{ measurement: StartupLatency }>>()(
    'audio:report-playback-startup-latency',
    (measurement?: Partial<StartupLatency>) => [measurement ?? {}],
  ),
};

export const watchdogRequests = {
  writeWatchdogLog: logged('morvane-watchdog:write-log', (entry?: AnyRecord) => [entry ?? {}]),
};

export const installationRequests = {
  openUpdateInstaller: opensFileDialog(
    request<Result<UpdateInstaller>>()('settings-open-update-installer', () => []),
  ),
  launchUpdateInstaller: done('settings-launch-update-installer', (filePath: string) => [filePath]),
  getAboutInfo: request<Result<AboutInfo>>()('settings-about-info', () => []),
  getFileAssociationStatus: request<Result<FileAssociation>>()(
    'settings-file-association-status',
    () => [],
  ),
  restoreFileAssociation: request<Result<{ registered: true; extension: string; note: string }>>()(
    'settings-restore-file-association',
    () => [],
  ),
  openDefaultAppsSettings: done('settings-open-default-apps', () => []),
};
