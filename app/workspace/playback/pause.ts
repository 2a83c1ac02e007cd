import { errorText } from '../../morvane-core/error-text';
import type { Engine } from './engine';
import { isEnding } from './run/phase';
import { type Deck, getActiveBranch, type Run } from './run/run';

export interface Pause {
  /** Pauses all that runs. */
  pauseCue(): void;
  /** Resumes all that is paused. */
  resumeCue(): void;
  /**
   * Pauses or resumes the run and all that it started. Resolves when all that they play through has
   * followed.
   */
  setActiveCuePaused(run: Run, paused: boolean): Promise<void>;
}

export function createPause(engine: Engine): Pause {
  const { services } = engine;

  async function setActiveCuePaused(root: Run, paused: boolean): Promise<void> {
    const branch = getActiveBranch(root, engine.activeCues());
    await Promise.all(branch.map((run) => setPaused(run, paused)));
  }

  async function setPaused(run: Run, paused: boolean): Promise<void> {
    // A fade that stands still would never end.
    if (isEnding(run) || isPaused(run) === paused) return;
    try {
      await change(run, paused);
    } catch (error) {
      if (isEnding(run) || isPaused(run) !== paused) return;
      const what = paused ? 'paused' : 'resumed';
      services.log(`Cue ${run.cue.number} could not be ${what}: ${errorText(error)}`);
      // What has followed goes back. Where that fails as well, trying on would never end.
      await change(run, !paused).catch(() => {});
    }
  }

  /** Rejects when something that it plays through doesn't follow. */
  function change(run: Run, paused: boolean): Promise<void> {
    if (paused) standStill(run);
    else goOn(run);
    const followed = tellDecks(run, (deck) => (paused ? deck.pause?.() : deck.resume?.()));
    announce(run, paused ? 'paused' : 'resumed');
    return followed;
  }

  function standStill(run: Run): void {
    run.pausedAt = services.clock.now();
    run.timers.pause();
  }

  function goOn(run: Run): void {
    const length = services.clock.now() - (run.pausedAt ?? 0);
    run.pausedAt = null;
    run.lifecycleStartTime += length;
    if (run.mediaStartTime !== null) run.mediaStartTime += length;
    if (run.postWaitStartTime !== null) run.postWaitStartTime += length;
    run.timers.resume();
  }

  function announce({ cue, isGroup }: Run, what: 'paused' | 'resumed'): void {
    services.control.emitCue(`${isGroup ? 'group' : 'cue'}.${what}`, cue);
    engine.changed();
  }

  return {
    setActiveCuePaused,

    pauseCue() {
      const runs = [...engine.activeCues()];
      services.watchdogLog('native-transport-pause-all-requested', { count: runs.length });
      for (const run of runs) setPaused(run, true);
      services.log('Paused all active cues');
    },

    resumeCue() {
      const runs = [...engine.activeCues()];
      services.watchdogLog('native-transport-resume-all-requested', { count: runs.length });
      for (const run of runs) setPaused(run, false);
      services.log('Resumed all active cues');
    },
  };
}

function isPaused({ pausedAt }: Run): boolean {
  return pausedAt !== null;
}

/** In a Delay Out the media is over, and only the time stands still. */
async function tellDecks(run: Run, tell: (deck: Deck) => unknown): Promise<void> {
  if (run.phase === 'delay-out') return;
  await Promise.all(run.decks.map(tell));
}
