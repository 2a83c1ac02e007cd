/*
 * Turns settings, displays, adapters and reports of the engines into the plain records that pages
 * show and the export packs. The functions read nothing from the machine themselves; their callers
 * hand everything in. Values that are empty or 0 become null or a readable substitute, so a reader
 * can tell "not set" from a real number.
 */
import type {
  AudioDiagnostics,
  DisplayInformation,
  StartupLatency,
  SystemDeviceInformation,
  VideoDiagnostics,
} from '../../bridge/requests/diagnostics';
import type { NetworkAdapter } from '../../bridge/requests/network';
import { APP_VERSION } from '../../morvane-core/app-version';
import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import type { SettingsDocument } from '../../morvane-core/settings/document';
import { getDefaultAudioProfile } from '../../morvane-core/sound/audio-profiles';
import type { Display } from '../../platform/platform';

/** What the application knows of the machine and its devices, for the operator and for support. */

type Settings = DeepReadonly<SettingsDocument>;

/**
 * `cpu` is undefined when the system names no processor; the record then says "Unknown".
 */
export interface Machine {
  system: string;
  release: string;
  architecture: string;
  cpu: string | undefined;
  memoryBytes: number;
}

/**
 * A display without a label is named by its index, like "Display 2". The refresh rate stays null
 * here, and a scale factor of 0 becomes 1.
 */
export function displayRecords(displays: readonly Display[]): DisplayInformation[] {
  return displays.map(({ index, label, bounds, scaleFactor, primary }) => ({
    name: label || `Display ${index}`,
    resolution: `${bounds.width}x${bounds.height}`,
    refreshRate: null,
    scaleFactor: scaleFactor || 1,
    primary,
  }));
}

export function systemRecord(
  settings: Settings,
  machine: Machine,
  displays: DisplayInformation[],
  adapters: readonly NetworkAdapter[],
): SystemDeviceInformation {
  const { gpuAcceleration, hardwareDecoding } = settings.performance.graphics;
  // Addresses that begin with 127. lead back to the machine itself, so another adapter is
  // preferred. Without any adapter the record says "None" and "Unavailable".
  const adapter = adapters.find(({ address }) => !address.startsWith('127.')) ?? adapters[0];
  // The engine and the output device get shorter names in this record; the rest of the format goes
  // in as it is.
  const { currentEngine, currentOutputDevice, ...format } = audioFormat(settings);
  return {
    morvaneVersion: APP_VERSION,
    operatingSystem: `${machine.system} ${machine.release} (${machine.architecture})`,
    cpu: machine.cpu || 'Unknown',
    installedMemoryBytes: machine.memoryBytes,
    gpuAcceleration,
    hardwareVideoAcceleration: hardwareDecoding,
    audio: { engine: currentEngine, device: currentOutputDevice, ...format },
    displays,
    network: {
      adapter: adapter?.name ?? 'None',
      localIp: adapter?.address ?? 'Unavailable',
    },
  };
}

/** What the sound engines told when they were asked. */
export type EngineReport = Pick<
  AudioDiagnostics,
  | 'playbackStatus'
  | 'wasapiAvailable'
  | 'asioAvailable'
  | 'wasapiDevices'
  | 'asioDrivers'
  | 'wasapiStatus'
  | 'asioStatus'
  | 'warnings'
>;

/**
 * The latency appears twice, as a bare number and as the whole measurement, and both are null
 * until there is one.
 */
export function audioRecord(
  settings: Settings,
  engines: EngineReport,
  latency: StartupLatency | null,
): AudioDiagnostics {
  // An input is named by its system device, else by its profile, else "None".
  const input = getDefaultAudioProfile(settings.audio.inputProfiles);
  return {
    ...audioFormat(settings),
    currentInputDevice: input?.systemDevice || input?.name || 'None',
    playbackStartupLatencyMs: latency?.latencyMs ?? null,
    playbackStartupLatency: latency,
    ...engines,
  };
}

/**
 * `outputs` are the profiles from the settings, `displays` those that the caller found, and the
 * two are not matched here.
 */
export function videoRecord(
  { performance, video }: Settings,
  displays: DisplayInformation[],
): VideoDiagnostics {
  const { gpuAcceleration, hardwareDecoding } = performance.graphics;
  return {
    gpuAcceleration,
    hardwareDecoding,
    renderingDevice: video.renderingDevice,
    outputs: video.outputProfiles.map(({ name, display, resolution, refreshRate, fullscreen }) => ({
      name: name || 'Video Output',
      display,
      resolution,
      refreshRate: refreshRate || null,
      fullscreen,
    })),
    displays,
  };
}

/** A measurement that a page reports; null for what can't be one. */
export function normalizePlaybackStartupLatency(
  { latencyMs, engine, cueId, cueName, measuredAt }: Partial<StartupLatency>,
  now: Date,
): StartupLatency | null {
  // Written as "not within" because comparisons with NaN are false: this way NaN is turned away
  // too. 0 and 60,000 are both taken.
  if (typeof latencyMs !== 'number' || !(latencyMs >= 0 && latencyMs <= 60_000)) return null;
  // A page may send other types or leave fields out, so the texts are made strings here. Without a
  // time of its own the measurement gets that of its arrival.
  return {
    latencyMs,
    engine: String(engine ?? ''),
    cueId: String(cueId ?? ''),
    cueName: String(cueName ?? ''),
    measuredAt: measuredAt ? String(measuredAt) : now.toISOString(),
  };
}

/**
 * Used by the system record and the audio record, so that both tell the same. The channels of the
 * input come from the default input profile, everything else about the format from the default
 * output profile.
 */
function audioFormat({ audio }: Settings) {
  const output = getDefaultAudioProfile(audio.outputProfiles);
  const input = getDefaultAudioProfile(audio.inputProfiles);
  return {
    currentEngine: audio.engine,
    currentOutputDevice: output?.systemDevice || output?.name || 'Default Audio Device',
    sampleRate: output?.sampleRate || null,
    bufferSize: output?.bufferSize || null,
    outputChannels: output?.outputChannels || null,
    inputChannels: input?.inputChannels || null,
  };
}
