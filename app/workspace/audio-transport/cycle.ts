import { errorText } from '../../morvane-core/error-text';
import type { Needs } from '../services';
import { type Cue, getCueLoopRange } from '../show-model';
import type { LongAudio } from './long-audio';
import type { VoiceRequests } from './voice-requests';
import type { CueVoice } from './voices';

/** Ends a cue with its last sample, or takes it back to its Loop In. */
export interface Cycle {
  /** To be called whenever the sound goes on from another place, or its end has become known. */
  arm(voice: CueVoice, fromSeconds: number): void;
}

/** The engine is asked so long before the end: its clock is not the page's. */
const LOOK_AHEAD_MS = 20;
const LONGEST_PAUSE_MS = 100;
/** A voice that stands still so long has ended, or its device has. */
const STANDSTILL_MS = 1000;

export function createCycle(
  services: Needs<'clock' | 'playback' | 'watchdogLog'>,
  requests: VoiceRequests,
  longAudio: LongAudio,
): Cycle {
  const { clock } = services;
  const wait = (ms: number) => new Promise<void>((resolve) => clock.after(ms, resolve));

  function arm(voice: CueVoice, fromSeconds: number): void {
    voice.endTimer();
    if (!voice.sounds) return;
    const { active } = voice;
    const loop = getCueLoopRange(active.cue, active);
    const left = getNativeMediaCycleRemainingSeconds(
      active.cue,
      voice.endSeconds,
      fromSeconds,
      active,
    );
    const timers = [clock.after(left * 1000 - LOOK_AHEAD_MS, () => handleEnd(voice))];
    if (loop) timers.push(longAudio.prepareLoop(voice, loop.loopIn, left));
    voice.endTimer = () => {
      for (const end of timers) end();
    };
  }

  async function handleEnd(voice: CueVoice): Promise<void> {
    const { active, moves } = voice;
    const isPast = () => voice.moves !== moves || !voice.sounds || voice.holdings.ended;
    try {
      await playedToTheEnd(voice, isPast);
      if (isPast()) return;
      const loop = getCueLoopRange(active.cue, active);
      if (!loop) return finish(voice);
      await longAudio.move(voice, loop.loopIn);
      if (voice.moves !== moves + 1 || !voice.sounds || voice.holdings.ended) return;
      services.playback.setMediaSeconds(active, loop.loopIn);
      arm(voice, loop.loopIn);
    } catch (error) {
      if (voice.holdings.ended) return;
      services.watchdogLog('native-loop-cycle-end-failed', {
        cueId: active.cue.id,
        error: errorText(error),
      });
      finish(voice);
    }
  }

  /** The device's clock may be slower than the page's. */
  async function playedToTheEnd(voice: CueVoice, isPast: () => boolean): Promise<void> {
    let last = -1;
    let movedAt = clock.now();
    while (!isPast()) {
      const position = await requests.position(voice);
      const loop = getCueLoopRange(voice.active.cue, voice.active);
      const end = loop ? Math.min(loop.loopOut, voice.endSeconds) : voice.endSeconds;
      if (position >= end - 0.0005) return;
      if (position !== last) movedAt = clock.now();
      else if (clock.now() - movedAt >= STANDSTILL_MS) return;
      last = position;
      await wait(Math.min(LONGEST_PAUSE_MS, (end - position) * 1000));
    }
  }

  function finish({ active }: CueVoice): void {
    services.playback.finishCueWithPostWait(active, `Cue ${active.cue.number} finished`);
  }

  return { arm };
}

/** From this second of the media to the end of the cycle: its Loop Out, or the end of the sound. */
export function getNativeMediaCycleRemainingSeconds(
  cue: Cue,
  soundEndSeconds: number,
  fromSeconds: number,
  run: { readonly loopReleased: boolean } | null = null,
): number {
  const loop = getCueLoopRange(cue, run);
  const end = loop ? Math.min(loop.loopOut, soundEndSeconds) : soundEndSeconds;
  return Math.max(0, end - fromSeconds);
}
