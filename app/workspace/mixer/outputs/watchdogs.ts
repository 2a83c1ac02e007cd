import { errorText } from '../../../morvane-core/error-text';
import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import type { Watchdogs } from '..';
import type { PlayerGraphs } from './player-graphs';

interface Watch {
  /** Where the player stood when it last moved, in seconds. */
  seconds: number;
  /** How long the player has stood there, as far as the page was alive to see it. */
  stuckMs: number;
  lookedAt: number;
  hasStarted: boolean;
  wasWoken: boolean;
  wasLoadedAgain: boolean;
}

const LEAST_MOVE_SECONDS = 0.035;
const WAKE_MS = 1800;
const STOP_MS = 4200;

export function createWatchdogs(
  services: Needs<'clock' | 'playback' | 'log' | 'watchdogLog'>,
  graphs: PlayerGraphs,
): Watchdogs {
  const { clock } = services;
  const watches = new WeakMap<HTMLMediaElement, Watch>();
  let lastSnapshot: Record<string, unknown> | null = null;

  function look(active: ActiveCue, player: HTMLMediaElement, everyMs: number): void {
    const { currentTime } = player;
    const now = clock.now();
    const watch = watches.get(player);
    if (!watch) {
      watches.set(player, {
        seconds: currentTime,
        stuckMs: 0,
        lookedAt: now,
        hasStarted: false,
        wasWoken: false,
        wasLoadedAgain: false,
      });
      return;
    }
    // On a busy machine the page itself stands still at times, and its players can't begin.
    const seenMs = Math.min(everyMs, now - watch.lookedAt);
    watch.lookedAt = now;
    const isAtRest = active.pausedAt !== null || player.ended || !isToSound(active);
    const hasMoved = Math.abs(currentTime - watch.seconds) >= LEAST_MOVE_SECONDS;
    if (isAtRest || hasMoved) {
      const hasStarted = watch.hasStarted || hasMoved;
      Object.assign(watch, { seconds: currentTime, stuckMs: 0, hasStarted, wasWoken: false });
      return;
    }
    watch.stuckMs += seenMs;
    if (watch.stuckMs >= STOP_MS) {
      if (watch.hasStarted || watch.wasLoadedAgain) {
        stop(active, player, watch);
        return;
      }
      note('startup-hard-retry', active, player, watch);
      Object.assign(watch, { stuckMs: 0, wasLoadedAgain: true });
      if (player.readyState === 0) player.load();
      wake(active);
    } else if (watch.stuckMs >= WAKE_MS && !watch.wasWoken) {
      watch.wasWoken = true;
      note('soft-recovery', active, player, watch);
      wake(active);
    }
  }

  async function wake(active: ActiveCue): Promise<void> {
    try {
      await graphs.wake(active);
      await services.playback.playMedia(active);
    } catch (error) {
      if (!services.playback.isActiveCueStillRunning(active)) return;
      services.playback.stopActiveCue(active, { error: errorText(error) });
    }
  }

  function stop(active: ActiveCue, player: HTMLMediaElement, watch: Watch): void {
    note(watch.hasStarted ? 'hard-recovery' : 'startup-hard-stop', active, player, watch);
    const error = watch.hasStarted
      ? 'Playback stalled - stopped safely'
      : 'Audio startup stalled at 00:00';
    services.log(`${error}: cue ${active.cue.number} ${active.cue.name}`);
    services.playback.stopActiveCue(active, { error });
  }

  function note(stage: string, active: ActiveCue, player: HTMLMediaElement, watch: Watch): void {
    const { id, cue } = active;
    lastSnapshot = {
      at: clock.date().toISOString(),
      stage,
      activeCueId: id,
      cueNumber: cue.number,
      cueName: cue.name,
      cueType: cue.type,
      currentTime: player.currentTime,
      duration: player.duration,
      paused: player.paused,
      ended: player.ended,
      readyState: player.readyState,
      networkState: player.networkState,
      errorCode: player.error?.code ?? null,
      audioContextState: graphs.getContextState(active),
      stuckMs: Math.round(watch.stuckMs),
      retryCount: watch.wasLoadedAgain ? 1 : 0,
    };
    services.watchdogLog('snapshot', lastSnapshot);
  }

  return {
    getLastPlaybackSnapshot: () => lastSnapshot,
    runPlaybackStallWatchdog(everyMs) {
      for (const active of [...services.playback.activeCues()]) {
        if (active.player) look(active, active.player, everyMs);
      }
    },
  };
}

function isToSound({ phase }: ActiveCue): boolean {
  return phase === 'starting' || phase === 'playing' || phase === 'stopping';
}
