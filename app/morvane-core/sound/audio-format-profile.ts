import type { AnyRecord } from '../../bridge/request';
import type { PlaybackFormatProfile } from '../../bridge/requests/audio-devices';
import { recordOf } from '../settings/stored-values';

const STANDARD_ENGINE = 'Standard';

/** Handed out in copies. */
const DEFAULT_PLAYBACK_FORMAT_PROFILE: Readonly<PlaybackFormatProfile> = Object.freeze({
  ok: true,
  source: 'fallback',
  backend: STANDARD_ENGINE,
  activePlaybackEngine: STANDARD_ENGINE,
  safePlaybackMode: true,
  sampleRate: 48000,
  bitDepth: 16,
  channelCount: 2,
  nativeChannelCount: 2,
  formatTag: 'pcm',
  shareMode: 'shared',
  recommendation: 'standard-safe-fallback',
  deviceId: 'default',
  deviceName: 'Default Audio Output',
  message: 'The safe fallback profile of the standard engine is in use.',
});

export function createFallbackPlaybackFormatProfile(reason: string): PlaybackFormatProfile {
  return {
    ...DEFAULT_PLAYBACK_FORMAT_PROFILE,
    fallbackReason: reason || 'Inspector data unavailable.',
  };
}

/** At which format the selected output plays, as far as the device tells. */
export function createPlaybackFormatProfile(
  selected: object | null | undefined,
): PlaybackFormatProfile {
  if (!selected) return { ...DEFAULT_PLAYBACK_FORMAT_PROFILE };
  const device = recordOf(selected);
  const format = readFormat(device);
  const sampleRate = format.sampleRate || 48000;
  const bitDepth = format.bitDepth || 16;
  const nativeChannelCount = format.channelCount || 2;
  const recommendation =
    device.backendRecommendation || device.recommendedBackend || 'wasapi-shared';
  return {
    ...DEFAULT_PLAYBACK_FORMAT_PROFILE,
    source: 'native-inspector',
    sampleRate,
    bitDepth,
    nativeChannelCount,
    formatTag: format.tag,
    recommendation: String(recommendation).toLowerCase(),
    deviceId: String(device.id || device.deviceId || 'default'),
    deviceName: String(device.name || device.label || 'Default Audio Output'),
    message: `Playback profile matched to native format: ${sampleRate} Hz / ${bitDepth}-bit / native ${nativeChannelCount} ch. The standard engine stays stereo-safe.`,
  };
}

/** Devices tell their format in many places and under many names; the first that says it counts. */
function readFormat(record: AnyRecord) {
  const raw = recordOf(record.raw || record);
  const capability = recordOf(record.capability || raw.capability);
  const mix = recordOf(
    record.mixFormat ||
      raw.mixFormat ||
      capability.mixFormat ||
      record.nativeMixFormat ||
      record.defaultFormat,
  );
  const mode = (name: 'shared' | 'exclusive') =>
    recordOf(
      record[name] || record[`${name}Mode`] || capability[name] || capability[`${name}Mode`],
    );
  const shared = mode('shared');
  const exclusive = mode('exclusive');

  return {
    sampleRate: positive(
      mix.sampleRate,
      mix.nSamplesPerSec,
      capability.sampleRate,
      record.sampleRate,
      raw.sampleRate,
      record.defaultSampleRate,
      shared.sampleRate,
      exclusive.sampleRate,
    ),
    bitDepth: positive(
      mix.bitDepth,
      mix.bitsPerSample,
      mix.wBitsPerSample,
      capability.bitDepth,
      record.bitDepth,
      record.bitsPerSample,
      record.validBitsPerSample,
      raw.bitsPerSample,
      raw.validBitsPerSample,
      shared.bitDepth,
      exclusive.bitDepth,
    ),
    channelCount: positive(
      mix.channelCount,
      mix.channels,
      mix.nChannels,
      capability.channelCount,
      record.channelCount,
      record.channels,
      raw.channelCount,
      shared.channelCount,
      exclusive.channelCount,
    ),
    tag: normalizeTag(
      mix.formatTag ||
        mix.subFormat ||
        capability.formatTag ||
        record.formatName ||
        record.formatType ||
        record.subFormat ||
        record.formatTag ||
        raw.formatName ||
        raw.formatType ||
        raw.formatTag ||
        record.audioFormat,
    ),
  };
}

function normalizeTag(tag: unknown): string {
  const text = String(tag || 'pcm').toLowerCase();
  if (/float|ieee/.test(text) || text === '3') return 'float';
  if (text.includes('pcm') || text === '1') return 'pcm';
  return text;
}

/** The first positive number, else 0. */
function positive(...candidates: unknown[]): number {
  return candidates.map(Number).find((number) => number > 0 && Number.isFinite(number)) ?? 0;
}
