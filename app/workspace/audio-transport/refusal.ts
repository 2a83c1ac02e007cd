import type { MixerReply } from '../../bridge/requests/sound-stream';

/** Throws what is wrong when the mixer has refused. */
export function throwRefusal({ ok, lastError, status }: MixerReply): void {
  if (!ok) throw new Error(lastError || status);
}
