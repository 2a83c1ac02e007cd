import { errorText } from '../../morvane-core/error-text';
import type { Engine } from './engine';
import { type Deck, getActiveBranch, type Run } from './run/run';

export interface Pause {
  /** Pauses all that runs. */
  pauseCue(): void;
  /** Resumes all that is paused. */
  resumeCue(): void;
  /** Pauses or resumes this run alone. Resolves when all that it plays through has followed. */
  setActiveCuePaused(run: Run, paused: boolean): Promise<void>;
  /** Pauses the run and all that it started. */
  pauseActiveBranch(root: Run): void;
}

export function createPause(engine: Engine): Pause {
  const { services } = engine;

  function setActiveCuePaused(run: Run, paused: boolean): Promise<void> {
    if (run.phase === 'ended' || run.phase === 'stopping') return Promise.resolve();
    if (paused === (run.pausedAt !== null)) return Promise.resolve();
    return paused ? pause(run) : resume(run);
  }

  async function pause(run: Run): Promise<void> {
    run.pausedAt = services.clock.now();
    run.timers.pause();
    const followed = tellDecks(run, (deck) => deck.pause?.());
    announce(run, 'paused');
    try {
      await followed;
    } catch (error) {
      services.log(`Cue ${run.cue.number} could not be paused: ${errorText(error)}`);
      await setActiveCuePaused(run, false);
    }
  }

  async function resume(run: Run): Promise<void> {
    const length = services.clock.now() - (run.pausedAt ?? 0);
    run.pausedAt = null;
    run.lifecycleStartTime += length;
    if (run.mediaStartTime !== null) run.mediaStartTime += length;
    if (run.postWaitStartTime !== null) run.postWaitStartTime += length;
    run.timers.resume();
    const followed = tellDecks(run, (deck) => deck.resume?.());
    announce(run, 'resumed');
    try {
      await followed;
    } catch (error) {
      if (run.phase === 'ended') return;
      services.log(`Cue ${run.cue.number} could not be resumed: ${errorText(error)}`);
      await setActiveCuePaused(run, true);
    }
  }

  function announce({ cue, isGroup }: Run, what: 'paused' | 'resumed'): void {
    services.control.emitCue(`${isGroup ? 'group' : 'cue'}.${what}`, cue);
    engine.changed();
  }

  return {
    setActiveCuePaused,

    pauseCue() {
      for (const run of [...engine.activeCues()]) setActiveCuePaused(run, true);
      services.log('Paused all active cues');
    },

    resumeCue() {
      for (const run of [...engine.activeCues()]) setActiveCuePaused(run, false);
      services.log('Resumed all active cues');
    },

    pauseActiveBranch(root) {
      for (const run of getActiveBranch(root, engine.activeCues())) setActiveCuePaused(run, true);
    },
  };
}

/** In a Delay Out the media is over, and only the time stands still. */
async function tellDecks(run: Run, tell: (deck: Deck) => unknown): Promise<void> {
  if (run.phase === 'delay-out') return;
  await Promise.all(run.decks.map(tell));
}
