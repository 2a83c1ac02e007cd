import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import type { Meters } from '..';
import type { MasterPanel } from '../master-panel';
import type { PlayerGraphs, StereoGains } from '../outputs/player-graphs';
import type { MixerTab } from '../tab/mixer-tab';
import { levelsOfCue, type MixLevels, SILENCE } from './cue-meters';

/** A level that an engine told longer ago doesn't count any more. */
const STALE_MS = 350;
/** The bars never fall faster than this from one drawing to the next. */
const FALL = 0.55;
const FALL_IN_SILENCE = 0.72;
const SILENT = 0.004;

export function createMeters(
  services: Needs<'bridge' | 'clock' | 'settings' | 'playback' | 'transport' | 'video' | 'mixer'>,
  graphs: PlayerGraphs,
  panel: MasterPanel,
  /** The Mixer tab, once it is there. */
  getTab: () => MixerTab | null,
): Meters {
  const { bridge, clock } = services;
  const shown: StereoGains = { left: 0, right: 0 };
  let heard: { mix: MixLevels; at: number } = { mix: [], at: 0 };
  let shownCue: Cue | null = null;
  let shownLevels = SILENCE;
  let isAsking = false;

  /** Asks for the level of the mix. Nobody tells that of single voices. */
  async function ask(): Promise<void> {
    if (isAsking) return;
    isAsking = true;
    const status = await bridge.nativePlaybackStatus();
    isAsking = false;
    const mix = status.nativeMixedVoiceCount ? (status.nativeOutputLevels ?? []) : [];
    heard = { mix, at: clock.now() };
  }

  const isSeen = () =>
    services.settings.document.audio.monitoring.enableMasterVuMeter || !!getTab()?.shownCue();

  const mixNow = () => (clock.now() - heard.at < STALE_MS ? heard.mix : []);

  function levelNow(): StereoGains {
    const sum: StereoGains = { left: 0, right: 0 };
    const add = ({ left, right }: StereoGains, gain = 1) => {
      sum.left += left * gain;
      sum.right += right * gain;
    };
    const running = services.playback.activeCues();
    if (isSeen() && running.some((active) => services.transport.getVoice(active))) {
      ask();
      const mix = mixNow();
      const side = (odd: number) => Math.max(0, ...mix.filter((_, index) => index % 2 === odd));
      add({ left: side(0), right: side(1) });
    }
    for (const active of running) {
      if (active.pausedAt !== null) continue;
      if (active.player) add(graphs.getLevel(active));
      const picture = services.video.getLevel(active);
      if (picture) add(picture, services.mixer.getCueMixerVolume(active));
    }
    return sum;
  }

  function show(level: StereoGains): void {
    if (level.left === shown.left && level.right === shown.right) return;
    Object.assign(shown, level);
    panel.showLevels(shown);
  }

  /** Shows how loud the cue in the Mixer tab is. When that is another cue, the meters begin at rest. */
  function showCueLevels(): void {
    const tab = getTab();
    const cue = tab?.shownCue() ?? null;
    const before = cue === shownCue ? shownLevels : SILENCE;
    // The tab may have come into sight with Edit mode.
    if (cue !== shownCue) tab?.drawSoon();
    shownCue = cue;
    if (!tab || !cue) return;
    const now = levelsOfCue(cue, mixNow(), services, graphs);
    const fall = fallingBy(now.source > SILENT ? FALL : FALL_IN_SILENCE);
    const count = Math.max(now.outputs.length, before.outputs.length);
    shownLevels = {
      source: fall(now.source, before.source),
      outputs: Array.from({ length: count }, (_, at) =>
        fall(now.outputs[at] ?? 0, before.outputs[at] ?? 0),
      ),
    };
    tab.showLevels(shownLevels);
  }

  return {
    updateMasterVuFromRunningCues() {
      const now = levelNow();
      const next = fallingBy(Math.max(now.left, now.right) > SILENT ? FALL : FALL_IN_SILENCE);
      show({ left: next(now.left, shown.left), right: next(now.right, shown.right) });
      showCueLevels();
    },
    resetMasterVuAndMixerMeters() {
      heard = { mix: [], at: 0 };
      show({ left: 0, right: 0 });
      shownLevels = SILENCE;
      getTab()?.showLevels(SILENCE);
    },
  };
}

/** A bar rises at once, and falls to this share of its height at most. */
function fallingBy(share: number): (level: number, before: number) => number {
  return (level, before) => {
    const next = Math.max(level, before * share);
    return next < SILENT ? 0 : next;
  };
}
