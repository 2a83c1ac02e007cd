/*
 * Describes one endpoint of the mixer as a device record, with the format figures worked out from
 * its channel count and the mixer's one sample rate.
 */
import type { AudioDevice } from '../../bridge/requests/audio-devices';
import { SAMPLE_RATE } from './native/mixer/rate';
import type { Endpoint } from './native/sinks/output-devices';

/** One endpoint as the normaliser reads it. */
export type EndpointRecord = Omit<
  AudioDevice,
  'kind' | 'backend' | 'isInput' | 'isOutput' | 'mixFormat' | 'capability' | 'raw'
>;

/**
 * Bytes of one sample in one channel. The format fields follow from it: two channels give 32 bits
 * per sample, a block of 8 bytes, and 8 times `SAMPLE_RATE` bytes per second.
 */
const BYTES = 4;

export function endpointRecord(
  { id, name, direction, isDefault, channels }: Endpoint,
  isPlayable: boolean,
): EndpointRecord {
  return {
    id,
    name,
    deviceName: name,
    endpointName: name,
    endpointType: direction === 'output' ? 'Output' : 'Input',
    professionalName: name,
    isDefault,
    channelCount: channels,
    sampleRate: SAMPLE_RATE,
    bitsPerSample: 8 * BYTES,
    validBitsPerSample: 8 * BYTES,
    blockAlign: BYTES * channels,
    avgBytesPerSec: BYTES * channels * SAMPLE_RATE,
    formatTag: 3,
    formatType: 'float',
    channelMask: 0,
    state: isPlayable ? 1 : 4,
    stateText: isPlayable ? 'active' : 'not present',
    canOpenShared: true,
    canOpenExclusive: false,
    sharedSupport: 'supported',
    exclusiveSupport: 'unsupported',
    recommendedBackend: 'wasapi-shared',
    warning: '',
  };
}
