import type { Handle, PreparedAudio } from '../../bridge/requests/media';

/** The sound that a page holds by a lease; null when it doesn't any more. */
export type LeasedPcm = (lease: Handle) => Pick<PreparedAudio, 'pcm' | 'channels'> | null;

/** In place of samples, a page may send `{ leaseHandle, first }`. Everything else stays as it is. */
export function withLeasedPcm(sent: unknown, leasedPcm: LeasedPcm): unknown {
  if (typeof sent !== 'object' || sent === null || !('leaseHandle' in sent)) return sent;
  const prepared = leasedPcm(sent.leaseHandle as Handle);
  if (!prepared) throw new Error('This prepared sound is no longer held.');
  const first = 'first' in sent ? Math.max(0, Math.round(Number(sent.first)) || 0) : 0;
  return prepared.pcm.subarray(first * prepared.channels);
}
