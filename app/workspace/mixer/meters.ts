import type { Needs } from '../services';
import type { MasterPanel } from './master-panel';
import type { PlayerGraphs, StereoGains } from './player-graphs';

/** Shows how loud everything is together. */
export interface Meters {
  /** Draws the meters as the running cues sound now. For a steady tick. */
  updateMasterVuFromRunningCues(): void;
  resetMasterVuAndMixerMeters(): void;
}

/** What an engine said longer ago is no longer so. */
const STALE_MS = 350;
/** The bars never fall faster than this from one drawing to the next. */
const FALL = 0.55;
const FALL_IN_SILENCE = 0.72;
const SILENCE = 0.004;

export function createMeters(
  services: Needs<'bridge' | 'clock' | 'playback' | 'transport' | 'video' | 'mixer'>,
  graphs: PlayerGraphs,
  panel: MasterPanel,
): Meters {
  const { bridge, clock } = services;
  const shown: StereoGains = { left: 0, right: 0 };
  let heard = { left: 0, right: 0, at: 0 };
  let isAsking = false;

  /** The mix of a native engine; single voices have no level of their own. */
  async function ask(engine: 'wasapi' | 'asio'): Promise<void> {
    if (isAsking) return;
    isAsking = true;
    const status = await (engine === 'asio'
      ? bridge.getAsioStatus()
      : bridge.nativePlaybackStatus());
    isAsking = false;
    const outputs = status.nativeMixedVoiceCount ? (status.nativeOutputLevels ?? []) : [];
    const side = (odd: number) => Math.max(0, ...outputs.filter((_, index) => index % 2 === odd));
    heard = { left: side(0), right: side(1), at: clock.now() };
  }

  function levelNow(): StereoGains {
    const sum: StereoGains = { left: 0, right: 0 };
    const add = ({ left, right }: StereoGains, gain = 1) => {
      sum.left += left * gain;
      sum.right += right * gain;
    };
    const running = services.playback.activeCues();
    const voice = running.map(services.transport.getVoice).find((one) => one !== null);
    if (voice) {
      ask(voice.engine);
      if (clock.now() - heard.at < STALE_MS) add(heard);
    }
    for (const active of running) {
      if (active.pausedAt !== null) continue;
      if (active.player) add(graphs.getLevel(active));
      const picture = services.video.getLevel(active);
      if (picture) add(picture, services.mixer.getCueMixerVolume(active.cue));
    }
    return sum;
  }

  function show(level: StereoGains): void {
    if (level.left === shown.left && level.right === shown.right) return;
    Object.assign(shown, level);
    panel.showLevels(shown);
  }

  return {
    updateMasterVuFromRunningCues() {
      const now = levelNow();
      const fall = Math.max(now.left, now.right) > SILENCE ? FALL : FALL_IN_SILENCE;
      const next = (level: number, before: number) => {
        const shownNext = Math.max(level, before * fall);
        return shownNext < SILENCE ? 0 : shownNext;
      };
      show({ left: next(now.left, shown.left), right: next(now.right, shown.right) });
    },
    resetMasterVuAndMixerMeters() {
      heard = { left: 0, right: 0, at: 0 };
      show({ left: 0, right: 0 });
    },
  };
}
