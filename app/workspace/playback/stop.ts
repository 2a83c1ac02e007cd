import { errorText } from '../../morvane-core/error-text';
import { getCueFadeSettings, setCueRuntimeState } from '../show-model';
import type { StopOptions } from '.';
import type { Engine } from './engine';
import { moveToPhase } from './run/phase';
import { getActiveBranch, type Run } from './run/run';
import { restoreSingleGroupInspectorSelection } from './selected-group';
import { stopDecks } from './stop-decks';

export interface Stop {
  /** Stops the cue and all that it started. */
  stopActiveCue(run: Run, how?: StopOptions): void;
  /** Whether a stop would be heard as a fade: the cue has one, and something sounds. */
  fadesOut(run: Run): boolean;
  /**
   * From now on nothing in the branch starts, ends by itself or follows. Resolves when it has faded
   * out, as long as the cue's stop fade takes; it has to be ended then. What fades already ends at
   * once.
   */
  fadeOutBranch(root: Run): Promise<void>;
  /** Ends this run alone, and resolves when nothing of it is heard or seen any more. */
  silence(run: Run): Promise<void>;
  /** Takes a run that has ended from the list, and tells everybody, once. */
  leave(run: Run, how?: StopOptions): void;
  /** Ends the run and all that it started, at once. What comes of that is up to the caller. */
  endBranch(root: Run, how: StopOptions): void;
}

export function createStop(engine: Engine): Stop {
  const { services } = engine;

  function fadesOut(run: Run): boolean {
    return stopFadeOf(run) > 0 && getActiveBranch(run, engine.activeCues()).some(isSounding);
  }

  function stopActiveCue(run: Run, how: StopOptions = {}): void {
    if (run.phase === 'ended') return;
    if (how.applyStopFade) {
      if (run.phase === 'stopping') return;
      if (fadesOut(run)) {
        fadeOutBranch(run).then(() => stopActiveCue(run, { ...how, applyStopFade: undefined }));
        return;
      }
    }
    endBranch(run, how);
    const hasHadItsTurn = how.ended || how.error !== undefined;
    engine.goOnAfter(run, hasHadItsTurn ? 'broke-off' : 'stopped');
  }

  function endBranch(root: Run, how: StopOptions): void {
    const branch = getActiveBranch(root, engine.activeCues());
    for (const run of branch) run.timers.end();
    for (const run of branch.reverse()) endActiveCue(run, run === root ? how : {});
    restoreSingleGroupInspectorSelection(services, branch);
    services.log(`Stopped cue ${root.cue.number || '?'}`);
  }

  async function fadeOutBranch(root: Run): Promise<void> {
    const seconds = stopFadeOf(root);
    const all = getActiveBranch(root, engine.activeCues());
    for (const run of all.filter(isStopping).reverse()) endActiveCue(run);
    const fades: Promise<unknown>[] = [];
    for (const run of all.filter(engine.isActiveCueStillRunning)) {
      const sounds = isSounding(run);
      if (!sounds && !run.isGroup) {
        endActiveCue(run);
        continue;
      }
      run.timers.end();
      moveToPhase(run, 'stopping');
      setCueRuntimeState(run.cue, 'STOPPING', `Stop fade ${seconds}s`);
      if (sounds) fades.push(fadeOut(run, seconds));
    }
    engine.endReach(root, true);
    engine.changed();
    await Promise.allSettled(fades);
  }

  /** What fails rejects, so that the other fades go on. */
  async function fadeOut(run: Run, seconds: number): Promise<boolean> {
    return services.mixer.fades.rampActiveCueTransportGain(run, 0, seconds);
  }

  function endActiveCue(run: Run, how?: StopOptions): void {
    if (run.phase === 'ended') return;
    silence(run);
    leave(run, how);
  }

  function silence(run: Run): Promise<void> {
    moveToPhase(run, 'ended');
    run.timers.end();
    try {
      services.mixer.activeCueStopping(run);
    } catch (error) {
      services.watchdogLog('stop-step-failed', { cueId: run.id, error: errorText(error) });
    }
    return stopDecks(run, services);
  }

  function leave(run: Run, { error, reason }: StopOptions = {}): void {
    const { cue, isGroup } = run;
    if (!engine.removeActiveCue(run)) return;
    setCueRuntimeState(cue, error === undefined ? 'READY' : 'ERROR', error);
    services.control.emitCue(isGroup ? 'group.stopped' : 'cue.stopped', cue, { reason });
    if (engine.activeCues().length === 0) services.mixer.resetMasterVuAndMixerMeters();
    engine.changed();
  }

  function stopFadeOf({ cue }: Run): number {
    return getCueFadeSettings(cue, services.settings.document.cueDefaults.fade.stopFade).stopFade;
  }

  return { stopActiveCue, fadesOut, endBranch, fadeOutBranch, silence, leave };
}

function isStopping({ phase }: Run): boolean {
  return phase === 'stopping';
}

/** A cue that waits, is being readied or is paused has no sound to fade. */
function isSounding({ phase, pausedAt, isGroup }: Run): boolean {
  return phase === 'playing' && pausedAt === null && !isGroup;
}
