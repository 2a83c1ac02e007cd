import {
  type Cue,
  type CueList,
  getNextPlayableCue,
  getNextVisibleCue,
  isGroupCue,
  isMediaCue,
  isNonPlayableCue,
  isPlayableCue,
} from '../show-model';
import type { GoOptions } from '.';
import type { Engine } from './engine';
import type { Advance } from './next-go';
import type { Run } from './run/run';

export interface Go {
  /**
   * GO. Passes over what can't play, and resumes what is paused. Answers whether the cue plays now
   * or has played.
   */
  playCue(cue: Cue, how?: GoContext): boolean;
}

/** What else playback itself tells with a GO. */
interface GoContext extends GoOptions {
  /** The Play cues that led here, and the run of the last one, which this GO never stops. */
  playedBy?: readonly Cue[];
  spare?: Run;
  /** The GO that the cue follows from. */
  advance?: Advance | null;
}

export function createGo(engine: Engine): Go {
  const { services } = engine;

  function playCue(cue: Cue, how: GoContext = {}): boolean {
    const list = services.show.homeOf(cue);
    if (!list) return false;
    if (!isPlayableCue(cue)) return passOver(cue, list, how);
    const verdict = engine.mayStart(cue, how.startedBy);
    switch (verdict) {
      case 'starts':
      case 'starts anew':
      case 'running':
        start(cue, list, how);
        return true;
      case 'paused':
        // A cue doesn't start twice.
        engine.resumeCue();
        return true;
      default:
        engine.logRefusal(verdict, cue);
        return verdict === 'preparing';
    }
  }

  function start(cue: Cue, list: CueList, how: GoContext): void {
    if (engine.activeCues().length === 0) services.mixer.resetMasterVuAndMixerMeters();
    else if (stopsOthers(cue)) stopOthers(how.spare);
    const movesSelection = !how.suppressSelectionAdvance && list === services.show.visible;
    const advance = movesSelection ? engine.beginAdvance(cue, list) : null;
    const run = engine.scheduleCue(cue, {
      playedBy: how.playedBy,
      advance: advance ?? how.advance,
    });
    if (!advance || (!run && isGroupCue(cue))) return;
    engine.moveSelection(cue, advance, how.triggerSource === 'manual');
  }

  function passOver(cue: Cue, list: CueList, how: GoContext): boolean {
    services.log(`Cue ${cue.number} ${cue.name} is disabled and was skipped`);
    const row = list.cues.indexOf(cue);
    const visible = list === services.show.visible && getNextVisibleCue(list.cues, row);
    if (visible) services.cueList.selectCue(visible);
    const next = isNonPlayableCue(cue) && getNextPlayableCue(list.cues, row);
    return next ? playCue(next, how) : false;
  }

  function stopsOthers(cue: Cue): boolean {
    const { settings, media } = services;
    const { stopPreviousCue, allowMultipleRunningCues } = settings.document.playback;
    if (!stopPreviousCue && allowMultipleRunningCues) return false;
    const isNative = settings.document.audio.engine !== 'standard';
    if (!isNative || !isMediaCue(cue) || media.getCueAudioSrc(cue) === null) return true;
    // The native engines add a voice to those that sound.
    services.watchdogLog('native-additive-voice-start-preserved-existing', {
      cueNumber: cue.number,
      cueName: cue.name,
      activeCueCountBeforeStart: engine.activeCues().length,
      stopPreviousCue,
      allowMultipleRunningCues,
      reason: 'native-multi-voice-additive-start',
    });
    return false;
  }

  function stopOthers(spared?: Run): void {
    for (const run of [...engine.activeCues()]) {
      // What was stopped already fades out as it was told.
      const isStopped = run.phase === 'stopping';
      if (run !== spared && !isStopped) engine.stopActiveCue(run, { reason: 'stop-previous' });
    }
  }

  return { playCue };
}
