import type {
  AudioDiagnostics,
  DisplayInformation,
  SystemDeviceInformation,
  VideoDiagnostics,
} from '../bridge/requests/diagnostics';
import type { Row } from './messages';

/** What the main process reports of the machine, as the operator reads and copies it. */

const UNAVAILABLE = 'Unavailable';

export function systemRows(info: SystemDeviceInformation): Row[] {
  const { audio, network } = info;
  return [
    ['Tavolen Version', info.morvaneVersion],
    ['Operating System', info.operatingSystem],
    ['CPU', info.cpu],
    ['Installed Memory', memoryText(info.installedMemoryBytes)],
    ['GPU Acceleration', isEnabled(info.gpuAcceleration)],
    ['Hardware Video Acceleration', isEnabled(info.hardwareVideoAcceleration)],
    ['Audio Engine', audio.engine],
    ['Audio Device', audio.device],
    ...formatRows(audio),
    ['Displays', displayLines(info.displays)],
    ['Active Network Adapter', network.adapter],
    ['Local IP Address', network.localIp],
  ];
}

export function audioRows(diagnostics: AudioDiagnostics): Row[] {
  const { wasapiAvailable, wasapiDevices, asioAvailable, asioDrivers, warnings } = diagnostics;
  const latency = diagnostics.playbackStartupLatencyMs;
  return [
    ['Current Engine', diagnostics.currentEngine],
    ['Current Output Device', diagnostics.currentOutputDevice],
    ['Current Input Device', diagnostics.currentInputDevice],
    ...formatRows(diagnostics),
    ['WASAPI', wasapiAvailable ? `${wasapiDevices.length} device(s)` : UNAVAILABLE],
    ['ASIO', asioAvailable ? `${asioDrivers.length} driver(s)` : UNAVAILABLE],
    ['Playback Status', diagnostics.playbackStatus?.lastError || 'Ready'],
    ['Playback Startup Latency', latency === null ? 'Not measured' : `${latency.toFixed(1)} ms`],
    ['Warnings', warnings.join('\n') || 'None'],
  ];
}

export function videoRows(diagnostics: VideoDiagnostics): Row[] {
  const outputs = diagnostics.outputs.map(({ name, display, resolution }) =>
    `${name}: ${display || 'Unassigned'} ${resolution}`.trim(),
  );
  return [
    ['GPU Acceleration', isEnabled(diagnostics.gpuAcceleration)],
    ['Hardware Decoder', isEnabled(diagnostics.hardwareDecoding)],
    ['Rendering Device', diagnostics.renderingDevice],
    ['Detected Displays', displayLines(diagnostics.displays)],
    ['Video Outputs', outputs.join('\n') || 'None configured'],
  ];
}

export function copyTextOf(rows: readonly Row[]): string {
  return rows.map(([label, value]) => `${label}: ${value}`).join('\n');
}

type Format = Pick<
  AudioDiagnostics,
  'sampleRate' | 'bufferSize' | 'inputChannels' | 'outputChannels'
>;

function formatRows({ sampleRate, bufferSize, inputChannels, outputChannels }: Format): Row[] {
  return [
    ['Sample Rate', sampleRate ? `${sampleRate} Hz` : UNAVAILABLE],
    ['Buffer Size', bufferSize ? `${bufferSize} samples` : UNAVAILABLE],
    ['Input Channels', String(inputChannels ?? UNAVAILABLE)],
    ['Output Channels', String(outputChannels ?? UNAVAILABLE)],
  ];
}

function displayLines(displays: readonly DisplayInformation[]): string {
  const lines = displays.map(({ name, resolution, refreshRate }, at) => {
    const rate = refreshRate ? ` @ ${refreshRate} Hz` : '';
    return `${name || `Display ${at + 1}`}: ${resolution || 'Unknown'}${rate}`;
  });
  return lines.join('\n') || 'None detected';
}

function memoryText(bytes: number): string {
  return bytes > 0 ? `${(bytes / 1024 ** 3).toFixed(1)} GB` : 'Unknown';
}

function isEnabled(on: boolean): string {
  return on ? 'Enabled' : 'Disabled';
}
