import {
  type Cue,
  getNextPlayableCue,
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
  /** When the operator started a cue last, by the clock; 0 when they have started none. */
  lastStart(): number;
}

/** What else playback itself tells with a GO. */
export interface GoContext extends GoOptions {
  startedBy?: Run;
  /** What has led to the cue that this one follows. */
  ledBy?: readonly Cue[];
  /** The Play cues that led here, one started by the other. */
  playedBy?: readonly Cue[];
  /** The GO that the cue follows from. */
  advance?: Advance | null;
}

/** What these do is done to their target alone, or elsewhere. */
const ACTS_BESIDE_OTHERS: readonly string[] = ['Fade', 'Pause', 'Release', 'Stop', 'OSC', 'MIDI'];

export function createGo(engine: Engine): Go {
  const { services } = engine;
  let lastStart = 0;

  function playCue(cue: Cue, how: GoContext = {}): boolean {
    if (how.triggerSource) services.editInProgress.store();
    if (!services.show.homeOf(cue)) return false;
    if (!isPlayableCue(cue)) return passOver(cue, how);
    const verdict = engine.mayStart(cue, how.startedBy);
    switch (verdict) {
      case 'starts':
      case 'starts anew':
      case 'running':
      case 'is shown again':
        start(cue, how);
        return true;
      case 'paused':
        // A cue doesn't start twice. A film may have lost its place to another one as well.
        engine.resumeCue();
        if (engine.mayStart(cue, how.startedBy) === 'is shown again') start(cue, how);
        return true;
      default:
        engine.logRefusal(verdict, cue);
        return verdict === 'preparing';
    }
  }

  function start(cue: Cue, how: GoContext): void {
    if (how.triggerSource) lastStart = services.clock.now();
    const ledBy = how.startedBy ? getLeaders(how.startedBy) : (how.ledBy ?? []);
    if (engine.activeCues().length === 0) services.mixer.resetMasterVuAndMixerMeters();
    else if (stopsOthers(cue)) stopOthers(ledBy);
    const advance = engine.beginAdvance(cue, how);
    const run = engine.scheduleCue(cue, {
      playedBy: how.playedBy,
      ledBy,
      advance: advance ?? how.advance,
    });
    if (advance && (run || !isGroupCue(cue))) engine.moveSelection(cue, advance);
  }

  function passOver(cue: Cue, how: GoContext): boolean {
    services.log(`Cue ${cue.number} ${cue.name} is disabled and was skipped`);
    engine.skipSelection(cue, how);
    const rows = services.show.homeOf(cue)?.cues ?? [];
    const next = isNonPlayableCue(cue) && getNextPlayableCue(rows, rows.indexOf(cue));
    return next ? playCue(next, how) : false;
  }

  function stopsOthers(cue: Cue): boolean {
    const { settings, media } = services;
    const { stopPreviousCue, allowMultipleRunningCues } = settings.document.playback;
    if (!stopPreviousCue && allowMultipleRunningCues) return false;
    if (ACTS_BESIDE_OTHERS.includes(cue.type)) return false;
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

  /** What starts a cue, and what has led to that: of a group that holds them, the whole. */
  function getLeaders({ cue, ledBy, parent }: Run): readonly Cue[] {
    if (parent) return getLeaders(parent);
    return [cue, ...ledBy.filter((one) => engine.getActiveCue(one))];
  }

  function stopOthers(leaders: readonly Cue[]): void {
    for (const run of engine.activeCues().filter(({ parent }) => !parent)) {
      // What was stopped already fades out as it was told.
      const isStopped = run.phase === 'stopping';
      const isSpared = leaders.includes(run.cue);
      if (!isStopped && !isSpared) engine.stopActiveCue(run, { reason: 'stop-previous' });
    }
  }

  return { playCue, lastStart: () => lastStart };
}
