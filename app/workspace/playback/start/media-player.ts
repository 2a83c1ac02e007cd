import { fileNameOf } from '../../../morvane-core/file-address';
import { asPlayed, getCueLoopRange } from '../../show-model';
import { reportPlaybackStartupLatency } from '../../startup-latency';
import type { Engine } from '../engine';
import { during, type Run, untilResumed } from '../run/run';

/** The standard engine: a player of the page for each Audio cue. Nothing else plays one. */
export interface MediaPlayer {
  /** Plays this source from where the run begins. Resolves when it sounds. */
  startPlayer(run: Run, source: string): Promise<void>;
  /** The one way to play a run's `player`: waits for the output and leaves a paused cue alone. */
  playMedia(run: Run): Promise<void>;
}

/** Often enough to go back before anything behind Loop Out is heard. */
const LOOP_CHECK_MS = 80;
const TURN_BEFORE_SECONDS = 0.12;
/** What a player tells when its file doesn't come as it should. */
const SIGNS_OF_TROUBLE = ['stalled', 'waiting', 'suspend', 'error', 'emptied', 'abort'];

export function createMediaPlayer(engine: Engine): MediaPlayer {
  const { services } = engine;
  const outputs = new WeakMap<Run, Promise<void>>();

  async function startPlayer(run: Run, source: string): Promise<void> {
    const startedAt = services.clock.now();
    const player = new Audio(source);
    run.player = player;
    runDeck(run, player);
    outputs.set(run, services.mixer.connectPlayer(run));
    let at = 0;
    while (player.paused || run.startAtSeconds !== at) {
      await untilResumed(run);
      at = run.startAtSeconds;
      if (player.currentTime !== at) player.currentTime = at;
      await during(run, playMedia(run));
    }
    engine.endWaitFor([run]);
    reportPlaybackStartupLatency(services, run, 'standard', startedAt);
  }

  function runDeck(run: Run, player: HTMLAudioElement): void {
    const events = new AbortController();
    const { signal } = events;
    const ended = () => {
      if (!turn(run, player, { atEnd: true })) engine.finishCueWithPostWait(run);
    };
    const failed = () => {
      if (run.phase !== 'playing') return;
      const error = `Audio play error: ${fileNameOf(asPlayed(run).file ?? '')}: ${player.error?.message}`;
      services.log(error);
      engine.stopActiveCue(run, { error, reason: 'player-failed' });
    };
    player.addEventListener('ended', ended, { signal });
    player.addEventListener('error', failed, { signal });
    for (const event of SIGNS_OF_TROUBLE) {
      player.addEventListener(event, () => noteTrouble(run, player, event), { signal });
    }
    const stopChecking = services.clock.every(LOOP_CHECK_MS, () => turn(run, player));
    run.decks.push({
      pause: () => player.pause(),
      resume: () => playMedia(run),
      seek(seconds) {
        moveTo(run, player, seconds);
        return playMedia(run);
      },
      stop() {
        events.abort();
        stopChecking();
        player.pause();
        services.mixer.disconnectPlayer(run);
        // Lets go of the file.
        player.removeAttribute('src');
        player.load();
        run.player = null;
      },
    });
  }

  /** For the diagnostic log: why a player stood still is seldom known afterwards. */
  function noteTrouble({ id, cue }: Run, player: HTMLAudioElement, event: string): void {
    const { error, readyState, networkState } = player;
    services.watchdogLog('media-event', {
      event,
      detail: error
        ? `code=${error.code}`
        : `readyState=${readyState} networkState=${networkState}`,
      activeCueId: id,
      cueNumber: cue.number,
      cueName: cue.name,
      cueType: cue.type,
    });
  }

  /** Goes back to Loop In when Loop Out is near. Answers whether it did. */
  function turn(run: Run, player: HTMLAudioElement, { atEnd = false } = {}): boolean {
    const loop = getCueLoopRange(asPlayed(run), run);
    const sounds = run.phase === 'playing' || run.phase === 'stopping';
    if (!loop || !sounds || run.pausedAt !== null) return false;
    if (!atEnd && player.currentTime < loop.loopOut - TURN_BEFORE_SECONDS) return false;
    moveTo(run, player, loop.loopIn);
    // The watchdog sees when the player stands still.
    playMedia(run).catch(() => {});
    return true;
  }

  function moveTo(run: Run, player: HTMLAudioElement, seconds: number): void {
    player.currentTime = seconds;
    services.mixer.followMedia(run);
  }

  async function playMedia(run: Run): Promise<void> {
    const { player } = run;
    await outputs.get(run);
    if (!player || run.player !== player || run.pausedAt !== null) return;
    try {
      await player.play();
    } catch (error) {
      // A pause or a stop came before it could begin.
      if (!(error instanceof DOMException && error.name === 'AbortError')) throw error;
    }
  }

  return { startPlayer, playMedia };
}
