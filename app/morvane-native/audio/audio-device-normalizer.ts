import type { AnyRecord } from '../../bridge/request';
import type { AudioDevice } from '../../bridge/requests/audio-devices';
import { isRecord } from '../../morvane-core/settings/stored-values';
import type { EndpointRecord } from './endpoint-record';

type Kind = 'audiooutput' | 'audioinput';

/** The endpoint as pages read it. What `input` lacks is taken from the native record in its `raw`. */
export function normalizeAudioDevice(input: AnyRecord, backend = 'unknown'): AudioDevice {
  const raw = isRecord(input.raw) ? input.raw : input;
  const text = (name: string) => String(input[name] || raw[name] || '');
  const number = (name: string) => Number(input[name] || raw[name]) || 0;
  const flag = (name: string) => Boolean(input[name] || raw[name]);
  const record = (name: string) => [input[name], raw[name]].find(isRecord) ?? null;
  const kind = String(input.kind || input.type || 'unknown');
  const way = wayOf(kind);

  return {
    id: String(input.id || input.deviceId || ''),
    name: String(input.name || input.label || 'Unknown Device'),
    deviceName: text('deviceName'),
    endpointName: normalizeAudioEndpointDirectionLabel(text('endpointName'), kind),
    endpointType: normalizeAudioEndpointDirectionLabel(text('endpointType'), kind),
    professionalName: correctEnding(text('professionalName'), kind),
    kind,
    backend,
    isDefault: Boolean(input.isDefault),
    isInput: way === 'in',
    isOutput: way === 'out',
    channelCount: Number(input.channelCount || input.channels) || 0,
    sampleRate: Number(input.sampleRate || input.defaultSampleRate) || 0,
    bitsPerSample: number('bitsPerSample'),
    validBitsPerSample: number('validBitsPerSample'),
    blockAlign: number('blockAlign'),
    avgBytesPerSec: number('avgBytesPerSec'),
    channelMask: number('channelMask'),
    formatTag: number('formatTag'),
    formatType: text('formatType'),
    state: number('state'),
    stateText: text('stateText'),
    canOpenShared: flag('canOpenShared'),
    canOpenExclusive: flag('canOpenExclusive'),
    sharedSupport: text('sharedSupport'),
    exclusiveSupport: text('exclusiveSupport'),
    recommendedBackend: text('recommendedBackend'),
    warning: text('warning'),
    mixFormat: record('mixFormat'),
    capability: record('capability'),
    raw,
  };
}

export function normalizeWasapiDevice(endpoint: EndpointRecord, kind: Kind): AudioDevice {
  return normalizeAudioDevice({ ...endpoint, kind, raw: endpoint }, 'wasapi');
}

/** Drivers name some inputs "Line Out" and some outputs "Line In". */
function normalizeAudioEndpointDirectionLabel(label: string, kind: string): string {
  const way = wayOf(kind);
  if (way === 'in' && /^\s*line\s*out\s*$/i.test(label)) return 'Line In';
  if (way === 'out' && /^\s*line\s*in\s*$/i.test(label)) return 'Line Out';
  return label;
}

/** The same mistake at the end of a name like "Mixer -> Line Out". */
function correctEnding(name: string, kind: string): string {
  const way = wayOf(kind);
  if (way === 'in') return name.replace(/->\s*line\s*out\s*$/i, '-> Line In');
  if (way === 'out') return name.replace(/->\s*line\s*in\s*$/i, '-> Line Out');
  return name;
}

function wayOf(kind: string): 'in' | 'out' | undefined {
  if (kind === 'audioinput' || kind === 'input') return 'in';
  if (kind === 'audiooutput' || kind === 'output') return 'out';
  return undefined;
}
