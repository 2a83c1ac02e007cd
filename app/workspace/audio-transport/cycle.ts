import { errorText } from '../../morvane-core/error-text';
import type { ActiveCue } from '../playback';
import type { Needs } from '../services';
import { getCueLoopRange, getCueTypeName, getDurationSeconds } from '../show-model';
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
/** Whoever ends a voice earlier fades out its last frames. */
const HALF_A_FRAME = 0.5 / 48_000;

export function createCycle(
  services: Needs<'clock' | 'playback' | 'watchdogLog'>,
  requests: VoiceRequests,
  longAudio: LongAudio,
): Cycle {
  const { clock } = services;
  const wait = (ms: number) => new Promise<void>((resolve) => clock.after(ms, resolve));

  function arm(voice: CueVoice, fromSeconds: number): void {
    voice.endTimer();
    if (!voice.sounds || voice.holdings.ended) return;
    const { active } = voice;
    const loop = getCueLoopRange(active.cue, active);
    voice.hasLooped ||= loop !== null;
    // A loop that was let go ends with this pass, also after a pause.
    const whole = { cue: active.cue, loopReleased: false };
    const isInLoop =
      voice.hasLooped && fromSeconds < (getCueLoopRange(whole.cue, whole)?.loopOut ?? 0);
    const pass = isInLoop ? whole : active;
    const soundEnd = voice.endSeconds ?? getDurationSeconds(active.cue);
    const left = Math.max(0, cycleEnd(pass, soundEnd) - fromSeconds);
    let isArmed = true;
    const handleEnd = () => endCycle(voice, { isArmed: () => isArmed, pass });
    const timers = [clock.after(left * 1000 - LOOK_AHEAD_MS, handleEnd)];
    if (loop) timers.push(longAudio.prepareLoop(voice, loop.loopIn, left));
    voice.endTimer = () => {
      isArmed = false;
      for (const end of timers) end();
    };
  }

  async function endCycle(voice: CueVoice, { isArmed, pass }: ArmedCycle): Promise<void> {
    const { active } = voice;
    try {
      await playedToTheEnd(voice, { isArmed, pass });
      const loop = getCueLoopRange(active.cue, active);
      if (isArmed() && loop) await longAudio.move(voice, loop.loopIn);
      if (!isArmed()) return;
      if (!loop) return finish(voice);
      services.playback.setMediaSeconds(active, loop.loopIn);
      arm(voice, loop.loopIn);
    } catch (error) {
      if (!isArmed()) return;
      services.watchdogLog('native-loop-cycle-end-failed', {
        cueId: active.cue.id,
        error: errorText(error),
      });
      finish(voice);
    }
  }

  /** The device's clock may be slower than the page's. */
  async function playedToTheEnd(voice: CueVoice, { isArmed, pass }: ArmedCycle): Promise<void> {
    let last = -1;
    let movedAt = clock.now();
    while (isArmed()) {
      const position = await requests.position(voice);
      const end = cycleEnd(pass, voice.endSeconds ?? Number.POSITIVE_INFINITY);
      if (position >= end - HALF_A_FRAME) return;
      if (position !== last) movedAt = clock.now();
      else if (clock.now() - movedAt >= STANDSTILL_MS) return;
      last = position;
      await wait(Math.min(LONGEST_PAUSE_MS, (end - position) * 1000));
    }
  }

  function finish(voice: CueVoice): void {
    const { active } = voice;
    // The picture may be longer, and ends its cue.
    if (getCueTypeName(active.cue) === 'video') return;
    // Behind Loop Out it would sound on through the Delay Out.
    requests.pause(voice).catch(() => {});
    services.playback.finishCueWithPostWait(active, `Cue ${active.cue.number} finished`);
  }

  return { arm };
}

/** The wait for the end of one pass. */
interface ArmedCycle {
  isArmed(): boolean;
  pass: Looping;
}

type Looping = Pick<ActiveCue, 'cue' | 'loopReleased'>;

/** Loop Out, or the end of the sound. */
function cycleEnd(active: Looping, soundEndSeconds: number): number {
  const loop = getCueLoopRange(active.cue, active);
  return loop ? Math.min(loop.loopOut, soundEndSeconds) : soundEndSeconds;
}
