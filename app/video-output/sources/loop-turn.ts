import type { VideoLoop } from '../../bridge/requests/video';
import type { Clock } from '../../morvane-core/clock';
import { placeInLoop } from '../../morvane-core/place-in-loop';
import type { InStep } from './in-step';

/** Takes a playing video back to its Loop In. */
export interface LoopTurn {
  readonly loops: boolean;
  set(loop: VideoLoop | null): void;
  /** To be asked with the second of each frame: none from Loop Out on is shown. */
  mayShow(seconds: number): boolean;
  /** The media is over. Whether it goes on from Loop In. */
  turnAtEnd(): boolean;
  /**
   * The place of the sound as the video counts it: one of the two turns first, and is then a whole
   * loop away from the other.
   */
  toPass(seconds: number): number;
  end(): void;
}

/** Times that differ by less count as equal. */
const ROUNDING = 0.001;

export function createLoopTurn(
  clock: Clock,
  video: HTMLVideoElement,
  inStep: InStep,
  onTurn: () => void,
): LoopTurn {
  let loop: VideoLoop | null = null;
  let stopWaiting = () => {};

  const endOf = ({ loopOut }: VideoLoop) => Math.min(loopOut, video.duration);

  /** What was missed of the next pass is left out, so that each takes exactly as long as the loop. */
  function turn({ loopIn }: VideoLoop, end: number): void {
    stopWaiting();
    const now = inStep.now();
    const at = Math.max(end, now);
    inStep.moveTo(placeInLoop(at, { loopIn, loopOut: end }), at - now);
    onTurn();
  }

  function turnWhilePlaying(): void {
    if (loop && !video.seeking && !video.paused) turn(loop, endOf(loop));
  }

  return {
    get loops() {
      return loop !== null;
    },

    set(next) {
      stopWaiting();
      loop = next;
      // The operator has moved Loop Out to before this place.
      if (next && inStep.now() >= next.loopOut) {
        inStep.moveTo(next.loopIn);
        onTurn();
      }
    },

    mayShow(seconds) {
      if (!loop) return true;
      if (seconds >= loop.loopOut - ROUNDING) {
        turnWhilePlaying();
        return false;
      }
      // Never earlier than half the loop, or a short loop would do nothing but turn.
      const early = Math.min(inStep.moveDelay(), (endOf(loop) - loop.loopIn) / 2);
      const left = endOf(loop) - inStep.now() - early;
      stopWaiting();
      // Where nobody knows the end, the media turns once it is over.
      if (Number.isFinite(left)) {
        stopWaiting = clock.after(Math.max(0, left * 1000), turnWhilePlaying);
      }
      return true;
    },

    turnAtEnd() {
      // A file that has taken the place of another one may end before Loop In.
      if (!loop || loop.loopIn >= video.currentTime) return false;
      turn(loop, video.currentTime);
      return true;
    },

    toPass(seconds) {
      if (!loop || video.paused) return seconds;
      const length = endOf(loop) - loop.loopIn;
      const at = inStep.now();
      // Sound or video may still be on its way to Loop In for the first time.
      const bothLoop = Math.min(seconds, at) >= loop.loopIn - length / 2;
      if (!bothLoop || !Number.isFinite(length)) return seconds;
      return seconds - Math.round((seconds - at) / length) * length;
    },

    end: () => stopWaiting(),
  };
}
