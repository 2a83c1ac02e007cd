import { errorText } from '../../../morvane-core/error-text';
import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import type { Watchdogs } from '..';
import type { PlayerGraphs } from './player-graphs';

interface Watch {
  /** Where the player stood when it last moved, in seconds. */
  seconds: number;
  movedAt: number;
  hasStarted: boolean;
  wasWoken: boolean;
  wasLoadedAgain: boolean;
}

const LEAST_MOVE_SECONDS = 0.035;
const WAKE_MS = 1800;
const STOP_MS = 4200;

export function createWatchdogs(
  services: Needs<'clock' | 'playback' | 'watchdogLog'>,
  graphs: PlayerGraphs,
): Watchdogs {
  const { clock } = services;
  const watches = new WeakMap<HTMLMediaElement, Watch>();
  let lastSnapshot: Record<string, unknown> | null = null;

  function look(active: ActiveCue, player: HTMLMediaElement): void {
    const { currentTime } = player;
    const now = clock.now();
    const watch = watches.get(player);
    if (!watch) {
      watches.set(player, {
        seconds: currentTime,
        movedAt: now,
        hasStarted: false,
        wasWoken: false,
        wasLoadedAgain: false,
      });
      return;
    }
    const isAtRest = active.pausedAt !== null || player.ended || !isToSound(active);
    const hasMoved = Math.abs(currentTime - watch.seconds) >= LEAST_MOVE_SECONDS;
    if (isAtRest || hasMoved) {
      const hasStarted = watch.hasStarted || hasMoved;
      Object.assign(watch, { seconds: currentTime, movedAt: now, hasStarted, wasWoken: false });
      return;
    }
    const stuckMs = now - watch.movedAt;
    if (stuckMs >= STOP_MS) {
      if (watch.hasStarted || watch.wasLoadedAgain) {
        stop(active, player, watch.hasStarted);
        return;
      }
      Object.assign(watch, { movedAt: now, wasLoadedAgain: true });
      note('startup-hard-retry', active, player);
      if (player.readyState === 0) player.load();
      wake(active);
    } else if (stuckMs >= WAKE_MS && !watch.wasWoken) {
      watch.wasWoken = true;
      note('soft-recovery', active, player);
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

  function stop(active: ActiveCue, player: HTMLMediaElement, hasStarted: boolean): void {
    note(hasStarted ? 'hard-recovery' : 'startup-hard-stop', active, player);
    const error = hasStarted
      ? 'Playback stalled - stopped safely'
      : 'Audio startup stalled at 00:00';
    services.playback.stopActiveCue(active, { error });
  }

  function note(stage: string, { id, cue }: ActiveCue, player: HTMLMediaElement): void {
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
    };
    services.watchdogLog('snapshot', lastSnapshot);
  }

  return {
    getLastPlaybackSnapshot: () => lastSnapshot,
    runPlaybackStallWatchdog() {
      for (const active of [...services.playback.activeCues()]) {
        if (active.player) look(active, active.player);
      }
    },
  };
}

function isToSound({ phase }: ActiveCue): boolean {
  return phase === 'starting' || phase === 'playing' || phase === 'stopping';
}
