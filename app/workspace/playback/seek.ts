import { errorText } from '../../morvane-core/error-text';
import { getCueDelayInSeconds, getCueDelayOutSeconds, getDurationSeconds } from '../show-model';
import type { Engine } from './engine';
import { endPhaseAfter, type Run } from './run';

export interface Seek {
  /** Moves the cue, and all that runs in a group, to this second of its card. */
  seekActiveBranch(run: Run, seconds: number): Promise<void>;
  /** Moves what is heard and seen to this second of the media. */
  seekMedia(run: Run, seconds: number): Promise<void>;
  /** Where the cue's media stands, in seconds; where it will begin until it is heard or seen. */
  getMediaSeconds(run: Run): number;
  /** For whoever plays a cue: its media stands at this second now. */
  setMediaSeconds(run: Run, seconds: number): void;
}

export function createSeek(engine: Engine): Seek {
  const { services } = engine;

  function setMediaSeconds(run: Run, seconds: number): void {
    run.mediaStartTime = engine.timeOf(run) - seconds * 1000;
  }

  async function seekMedia(run: Run, seconds: number): Promise<void> {
    if (!run.decks.some((deck) => deck.seek)) return;
    setMediaSeconds(run, seconds);
    try {
      await Promise.all(run.decks.map((deck) => deck.seek?.(seconds)));
    } catch (error) {
      const details = { cueId: run.id, targetSeconds: seconds, error: errorText(error) };
      services.watchdogLog('global-playback-seek-failed', details);
    }
  }

  /** It stays in its Delay Out: the media is over. */
  function seekDelayOut(run: Run, seconds: number): void {
    const delayOut = getCueDelayOutSeconds(run.cue);
    const at = Math.min(Math.max(0, seconds), delayOut);
    run.postWaitStartTime = engine.timeOf(run) - at * 1000;
    endPhaseAfter(run, (delayOut - at) * 1000);
  }

  return {
    setMediaSeconds,
    seekMedia,

    getMediaSeconds(run) {
      if (run.mediaStartTime === null) return run.startAtSeconds;
      if (run.player) return run.player.currentTime;
      return ((run.postWaitStartTime ?? engine.timeOf(run)) - run.mediaStartTime) / 1000;
    },

    async seekActiveBranch(run, seconds) {
      const { cue, phase } = run;
      const at = Math.max(0, seconds);
      const delayIn = getCueDelayInSeconds(cue);
      const length = getDurationSeconds(cue);
      const media = Math.max(0, at - delayIn);
      const inMedia = length > 0 ? Math.min(media, length) : media;
      if (phase === 'ended' || phase === 'stopping') return;
      run.lifecycleStartTime = engine.timeOf(run) - at * 1000;
      if (phase === 'delay-in' && at < delayIn) engine.waitDelayIn(run, at);
      else if (phase === 'delay-in') engine.startCueNow(run, inMedia);
      else if (phase === 'delay-out') seekDelayOut(run, media - length);
      else if (phase === 'starting') run.startAtSeconds = inMedia;
      else if (run.group) await run.group.seek(at);
      else await seekMedia(run, inMedia);
      engine.changed();
    },
  };
}
