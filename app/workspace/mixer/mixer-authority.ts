import type { ActiveCue } from '../playback';
import type { Needs } from '../services';
import type { OutputGains } from './routes';

/** The only one who tells the native engines how loud a voice is. */
export interface MixerAuthority {
  /**
   * Brings the cue's voice to its present gains, within so many milliseconds. While one request is
   * on its way, further ones wait and become the newest. Resolves when the voice has what was
   * asked for last; rejects with what the engine said. Does nothing for a cue without a voice.
   */
  apply(active: ActiveCue, rampMs?: number): Promise<void>;
}

interface Channel {
  /** What the voice has, as a text; empty when nobody knows. */
  applied: string;
  rampMs: number | undefined;
  isStale: boolean;
  sending: Promise<void> | null;
}

export function createMixerAuthority(
  services: Needs<'bridge' | 'transport'>,
  gainsOf: (active: ActiveCue) => OutputGains,
): MixerAuthority {
  const channels = new WeakMap<ActiveCue, Channel>();

  async function send(active: ActiveCue, channel: Channel): Promise<void> {
    let refused = '';
    while (channel.isStale) {
      channel.isStale = false;
      const voice = services.transport.getVoice(active);
      if (!voice) return;
      const { left, right } = gainsOf(active);
      const wanted = `${voice.engine} ${voice.id}: ${left} | ${right}`;
      if (wanted === channel.applied) continue;
      const { bridge } = services;
      const reply =
        voice.engine === 'asio'
          ? await bridge.setAsioVoiceOutputMatrix(String(voice.id), left, right, channel.rampMs)
          : await bridge.nativePlaybackSetVoiceOutputMatrix(voice.id, left, right, channel.rampMs);
      refused = reply.ok ? '' : reply.lastError || reply.message || reply.status;
      channel.applied = refused ? '' : wanted;
    }
    if (refused) throw new Error(refused);
  }

  return {
    apply(active, rampMs) {
      let channel = channels.get(active);
      if (!channel) {
        channel = { applied: '', rampMs, isStale: true, sending: null };
        channels.set(active, channel);
      }
      const own = channel;
      own.isStale = true;
      own.rampMs = rampMs;
      own.sending ??= send(active, own).finally(() => {
        own.sending = null;
      });
      return own.sending;
    },
  };
}
