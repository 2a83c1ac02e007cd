import {
  type Cue,
  type CueList,
  getCueRuntimeState,
  getNextFollowCue,
  getNextManualGoCue,
  getNextPlayableCue,
  getNextVisibleCue,
  isGroupCue,
  isMediaCue,
  isNonPlayableCue,
  isPlayableCue,
} from '../show-model';
import type { GoOptions } from '.';
import type { Engine } from './engine';
import type { Run } from './run/run';

export interface Go {
  /** GO. Passes over what can't play, and resumes what is paused. */
  playCue(cue: Cue, how?: GoContext): void;
}

/** What else playback itself tells with a GO. */
interface GoContext extends GoOptions {
  /** The Play cues that led here, and the run of the last one, which this GO never stops. */
  playedBy?: readonly Cue[];
  spare?: Run;
}

export function createGo(engine: Engine): Go {
  const { services } = engine;

  function playCue(cue: Cue, how: GoContext = {}): void {
    const { show, log } = services;
    const list = show.homeOf(cue);
    if (!list) return;
    if (!isPlayableCue(cue)) {
      passOver(cue, list, how);
    } else if (engine.getActiveCue(cue)?.pausedAt != null && !engine.isStoppingAll()) {
      // A cue doesn't start twice.
      engine.resumeCue();
    } else {
      const isPreparing = getCueRuntimeState(cue) === 'PREPARING';
      const refusal = isPreparing
        ? `Cue ${cue.number} is preparing output. Please wait.`
        : engine.whyNotStart(cue);
      if (refusal) log(refusal);
      else start(cue, list, how);
    }
  }

  function start(cue: Cue, list: CueList, how: GoContext): void {
    if (engine.activeCues().length === 0) services.mixer.resetMasterVuAndMixerMeters();
    else if (stopsOthers(cue)) stopOthers(how.spare);
    const run = engine.scheduleCue(cue, { playedBy: how.playedBy });
    if (run || !isGroupCue(cue)) moveSelection(cue, list, how);
  }

  function passOver(cue: Cue, list: CueList, how: GoContext): void {
    services.log(`Cue ${cue.number} ${cue.name} is disabled and was skipped`);
    const after = list.cues.indexOf(cue) + 1;
    const visible = list === services.show.active && getNextVisibleCue(list.cues, after);
    if (visible) services.cueList.selectCue(visible);
    const next = isNonPlayableCue(cue) && getNextPlayableCue(list.cues, after);
    if (next) playCue(next, how);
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
      if (run !== spared) engine.stopActiveCue(run, { reason: 'stop-previous' });
    }
  }

  /** To what comes next, in the list that the operator sees. */
  function moveSelection(cue: Cue, list: CueList, how: GoContext): void {
    if (how.suppressSelectionAdvance || list !== services.show.active) return;
    const isManual = how.triggerSource === 'manual';
    const next = (isManual ? getNextManualGoCue : getNextFollowCue)(cue, list.cues);
    if (next) services.cueList.selectCue(next);
  }

  return { playCue };
}
