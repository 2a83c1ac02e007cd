import { errorText } from '../../morvane-core/error-text';
import type { Engine } from './engine';
import { isEnding } from './run/phase';
import { type PlaceInRun, placeInRun } from './run/place-in-run';
import type { Run } from './run/run';

export interface Seek {
  /** Moves the cue, and all that runs in a group, to this second of its card. */
  seekActiveBranch(run: Run, seconds: number): Promise<void>;
  /** Takes a run there, from wherever it stands. */
  goToPlace(run: Run, place: PlaceInRun): Promise<void>;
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
    services.mixer.followMedia(run);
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

  async function movePlaying(run: Run, seconds: number): Promise<void> {
    if (run.phase === 'starting') run.startAtSeconds = seconds;
    else if (run.group) await run.group.seek(seconds);
    else await seekMedia(run, seconds);
  }

  async function goToPlace(run: Run, { phase, seconds }: PlaceInRun): Promise<void> {
    const inMedia = phase === 'playing' ? seconds : 0;
    if (phase === 'delay-out') engine.skipToDelayOut(run, seconds);
    else if (run.phase !== 'delay-in') await movePlaying(run, inMedia);
    else if (phase === 'delay-in') engine.waitDelayIn(run, seconds);
    else engine.startCueNow(run, inMedia);
  }

  return {
    setMediaSeconds,
    goToPlace,
    seekMedia,

    getMediaSeconds(run) {
      if (run.mediaStartTime === null) return run.startAtSeconds;
      if (run.player) return run.player.currentTime;
      return ((run.postWaitStartTime ?? engine.timeOf(run)) - run.mediaStartTime) / 1000;
    },

    async seekActiveBranch(sought, seconds) {
      const run = engine.getShownRun(sought);
      if (isEnding(run)) return;
      run.lifecycleStartTime = engine.timeOf(run) - Math.max(0, seconds) * 1000;
      await goToPlace(run, placeInRun(run, seconds));
      engine.changed();
    },
  };
}
