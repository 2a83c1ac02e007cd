import type { Handle, PreparedAudio } from '../../bridge/requests/media';
import { isRecord } from '../../morvane-core/settings/stored-values';
import { PASS_RATE } from '../../morvane-core/sound/passes';
import type { Pcm } from '../../morvane-native/audio';

/** The sound that a page holds by a lease; null when it doesn't any more. */
export type LeasedPcm = (lease: Handle) => Pick<PreparedAudio, 'pcm' | 'channels'> | null;

/**
 * What a page sent as sound, or names by its lease: `{ leaseHandle, first }`. A text when that can't be
 * played.
 */
export function readPcm(
  leasedPcm: LeasedPcm,
  sent: unknown,
  channels: number,
  frameCount: number,
  sampleRate: number,
): Pcm | string {
  const samples = samplesOf(leasedPcm, sent);
  if (samples === null) return 'This prepared sound is no longer held.';
  if (!(samples instanceof Float32Array)) return 'The sound is not in 32-bit float samples.';
  if (channels !== 1 && channels !== 2) return `Sound of ${channels} channels can't be played.`;
  if (sampleRate !== PASS_RATE) {
    return `Sound at ${sampleRate} Hz can't be played: the output runs at ${PASS_RATE} Hz.`;
  }
  const frames = Math.min(
    Math.floor(samples.length / channels),
    Math.max(0, Math.floor(frameCount)),
  );
  return { samples: samples.subarray(0, frames * channels), channels };
}

function samplesOf(leasedPcm: LeasedPcm, sent: unknown): unknown {
  if (!isRecord(sent) || !('leaseHandle' in sent)) return sent;
  const prepared = leasedPcm(sent.leaseHandle as Handle);
  const first = Math.max(0, Math.round(Number(sent.first)) || 0);
  return prepared ? prepared.pcm.subarray(first * prepared.channels) : null;
}
