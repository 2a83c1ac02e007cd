/*
 * Brings device records of differing shape into the one form that pages read.
 * `normalizeAudioDevice` fills gaps from a nested native record and corrects line labels that
 * contradict the device's direction. `normalizeWasapiDevice` describes an endpoint as such a
 * record and sends it through the same function, so both share defaults and corrections.
 */
import type { AnyRecord } from '../../bridge/request';
import type { AudioDevice } from '../../bridge/requests/audio-devices';
import { isRecord } from '../../morvane-core/settings/stored-values';
import { SAMPLE_RATE } from './native/mixer/rate';
import type { Endpoint } from './native/sinks/output-devices';

/** The endpoint as pages read it. What `input` lacks is taken from the native record in its `raw`. */
export function normalizeAudioDevice(input: AnyRecord, backend = 'unknown'): AudioDevice {
  // Without a nested record the input is its own fallback, and is also what is returned as `raw`.
  const raw = isRecord(input.raw) ? input.raw : input;
  // With `||`, an empty text or a 0 counts as lacking and gives way to the raw value.
  const text = (name: string) => String(input[name] || raw[name] || '');
  // What can't be read as a number becomes 0, not NaN.
  const number = (name: string) => Number(input[name] || raw[name]) || 0;
  // True if either record says so: a `false` in `input` doesn't outweigh a `true` in `raw`.
  const flag = (name: string) => Boolean(input[name] || raw[name]);
  const record = (name: string) => [input[name], raw[name]].find(isRecord) ?? null;
  // Taken from `input` alone, like the id, name, default flag, channel count and sample rate.
  const kind = String(input.kind || input.type || 'unknown');
  // Undefined for other kinds, which are then neither input nor output and keep their labels.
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

/** Everything plays and records as 32-bit floats, whatever the device itself is set to. */
const BYTES = 4;

/** One that can't be played on at the moment is there all the same. */
export function normalizeWasapiDevice(
  { id, name, direction, isDefault, channels }: Endpoint,
  isPlayable: boolean,
): AudioDevice {
  const isOutput = direction === 'output';
  // Two channels give a `blockAlign` of 4 × 2 = 8 bytes, and 8 times the sample rate as bytes per
  // second. Fields not set here get the defaults, such as false for `canOpenExclusive` and 0 for
  // `channelMask`.
  const device = {
    id,
    name,
    deviceName: name,
    endpointName: name,
    endpointType: isOutput ? 'Output' : 'Input',
    professionalName: name,
    kind: isOutput ? 'audiooutput' : 'audioinput',
    isDefault,
    channelCount: channels,
    sampleRate: SAMPLE_RATE,
    bitsPerSample: 8 * BYTES,
    validBitsPerSample: 8 * BYTES,
    blockAlign: BYTES * channels,
    avgBytesPerSec: BYTES * channels * SAMPLE_RATE,
    formatTag: 3,
    formatType: 'float',
    state: isPlayable ? 1 : 4,
    stateText: isPlayable ? 'active' : 'not present',
    canOpenShared: true,
    sharedSupport: 'supported',
    exclusiveSupport: 'unsupported',
    recommendedBackend: 'wasapi-shared',
  };
  // An output named "Line In" gets the endpoint name "Line Out" here, while `raw` keeps the name
  // it came with.
  return normalizeAudioDevice(device, 'wasapi');
}

/** Drivers name some inputs "Line Out" and some outputs "Line In". */
function normalizeAudioEndpointDirectionLabel(label: string, kind: string): string {
  // Only a whole label is replaced: "line  OUT" on an input becomes "Line In", but "Line Out 2"
  // stays.
  const way = wayOf(kind);
  if (way === 'in' && /^\s*line\s*out\s*$/i.test(label)) return 'Line In';
  if (way === 'out' && /^\s*line\s*in\s*$/i.test(label)) return 'Line Out';
  return label;
}

/** The same mistake at the end of a name like "Mixer -> Line Out". */
function correctEnding(name: string, kind: string): string {
  // Needs the arrow right before the ending; what stands ahead of it is kept, and a name without
  // an arrow is left alone.
  const way = wayOf(kind);
  if (way === 'in') return name.replace(/->\s*line\s*out\s*$/i, '-> Line In');
  if (way === 'out') return name.replace(/->\s*line\s*in\s*$/i, '-> Line Out');
  return name;
}

/**
 * Knows the kinds that browsers use and their short forms, spelled exactly so.
 */
function wayOf(kind: string): 'in' | 'out' | undefined {
  if (kind === 'audioinput' || kind === 'input') return 'in';
  if (kind === 'audiooutput' || kind === 'output') return 'out';
  return undefined;
}
