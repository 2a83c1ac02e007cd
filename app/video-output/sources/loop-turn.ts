import type { VideoLoop } from '../../bridge/requests/video';
import type { Clock } from '../../morvane-core/clock';
import type { InStep } from './in-step';

/** Takes a playing video back to its Loop In. */
export interface LoopTurn {
  readonly loops: boolean;
  set(loop: VideoLoop | null): void;
  /** To be asked with the second of each frame: none from Loop Out on is shown. */
  mayShow(seconds: number): boolean;
  /** The media is over. Whether it goes on from Loop In. */
  turnAtEnd(): boolean;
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

  function turn(): void {
    stopWaiting();
    if (!loop || video.seeking || video.paused) return;
    inStep.moveTo(loop.loopIn, Math.max(0, loop.loopOut - inStep.now()));
    onTurn();
  }

  return {
    get loops() {
      return loop !== null;
    },

    set(next) {
      stopWaiting();
      loop = next;
    },

    mayShow(seconds) {
      if (!loop) return true;
      if (seconds >= loop.loopOut - ROUNDING) {
        turn();
        return false;
      }
      // Never earlier than half the loop, or a short one would do nothing but turn.
      const early = Math.min(inStep.moveDelay(), (loop.loopOut - loop.loopIn) / 2);
      const left = loop.loopOut - inStep.now() - early;
      stopWaiting();
      // Where nobody knows the end, the media turns once it is over.
      if (Number.isFinite(left)) stopWaiting = clock.after(Math.max(0, left * 1000), turn);
      return true;
    },

    turnAtEnd() {
      stopWaiting();
      if (!loop) return false;
      inStep.moveTo(loop.loopIn);
      onTurn();
      return true;
    },

    end: () => stopWaiting(),
  };
}
