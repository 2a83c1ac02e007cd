import type { Voice } from '../../audio-transport';
import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import type { OutputGains } from './routes';

/** The only one who tells the native engines how loud a voice is. */
export interface VoiceGains {
  /**
   * Brings the cue's voice to its present gains, within so many milliseconds. While one request is
   * on its way, further ones wait and become the newest. Resolves when the voice has what was
   * asked for last; rejects with what the engine said, which the diagnostic log then has, too. Does
   * nothing for a cue without a voice.
   */
  apply(active: ActiveCue, rampMs?: number): Promise<void>;
}

interface Channel {
  /** The levels that the voice has, as a text; empty when nobody knows them. */
  applied: string;
  rampMs?: number;
  isStale: boolean;
  isSending: boolean;
  sent: Promise<void>;
}

export function createVoiceGains(
  services: Needs<'bridge' | 'transport' | 'watchdogLog'>,
  gainsOf: (active: ActiveCue) => OutputGains,
): VoiceGains {
  const channels = new WeakMap<ActiveCue, Channel>();

  function channelOf(active: ActiveCue): Channel {
    let channel = channels.get(active);
    if (!channel) {
      channel = { applied: '', isStale: false, isSending: false, sent: Promise.resolve() };
      channels.set(active, channel);
    }
    return channel;
  }

  async function send(active: ActiveCue, channel: Channel): Promise<void> {
    let refused = '';
    channel.isSending = true;
    try {
      while (channel.isStale) {
        channel.isStale = false;
        const voice = services.transport.getVoice(active);
        if (!voice) return;
        const { left, right } = gainsOf(active);
        const wanted = `${voice.id}: ${left} | ${right}`;
        if (wanted === channel.applied) continue;
        const levels = [left, right, channel.rampMs] as const;
        const reply = await services.bridge.nativePlaybackSetVoiceOutputMatrix(voice.id, ...levels);
        refused = reply.ok ? '' : reply.lastError || reply.status;
        // The first gains tell where the cue is heard. Each step of a fade would fill the log.
        if (refused || channel.applied === '') note(active, voice, { left, right }, refused);
        channel.applied = refused ? '' : wanted;
      }
    } finally {
      channel.isSending = false;
    }
    if (refused) throw new Error(refused);
  }

  function note({ cue }: ActiveCue, voice: Voice, gains: OutputGains, error: string): void {
    services.watchdogLog(error ? 'global-mixer-snapshot-failed' : 'global-mixer-snapshot-applied', {
      cueId: cue.id,
      cueNumber: cue.number,
      cueName: cue.name,
      backend: voice.engine,
      nativeVoiceId: voice.id,
      leftGains: gains.left,
      rightGains: gains.right,
      ...(error && { error }),
    });
  }

  return {
    apply(active, rampMs) {
      const channel = channelOf(active);
      channel.isStale = true;
      channel.rampMs = rampMs;
      if (!channel.isSending) channel.sent = send(active, channel);
      return channel.sent;
    },
  };
}
