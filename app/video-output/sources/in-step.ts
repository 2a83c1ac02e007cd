import type { Clock } from '../../morvane-core/clock';

/** Keeps a video in step with its sound, which plays elsewhere and by another clock. */
export interface InStep {
  /** The second at which the video should be. */
  now(): number;
  /** Moves the video to this second, at which it is due in `dueIn` seconds. */
  moveTo(seconds: number, dueIn?: number): void;
  /** How long a playing video takes to go somewhere else, in seconds. */
  moveDelay(): number;
  /** To be called before the video plays on. */
  starts(): void;
  /** The sound was at this second at that time of the system's clock. */
  follow(seconds: number, at: number): void;
  /** The sound is stopped or moved, so where it was before means nothing any more. */
  forget(): void;
}

/** A video that is further off hasn't drifted: one of the two has been moved. */
const FAR_OFF_SECONDS = 0.25;
/** Nobody sees a speed that differs by so little. */
const LARGEST_CHANGE = 0.01;
/** Within this time the video comes back into step. By then it is told anew where the sound is. */
const CLOSE_IN_SECONDS = 5;
/** A start or a move leaves more to catch up with, which is done before anybody notices. */
const CATCH_UP = { largestChange: 0.1, seconds: 0.7 };
const LONGEST_DELAY = 1;
const ROUNDING = 0.005;

/**
 * How long a video takes to begin playing, and to go on from somewhere else, in seconds. Every
 * picture of this output learns it a little better.
 */
const delays = { start: 0, move: 0 };

export function createInStep(clock: Clock, video: HTMLVideoElement): InStep {
  /** When the sound was at 0, by the system's clock. */
  let soundBegan: number | null = null;
  let justDid: keyof typeof delays | null = null;
  let wasFarOff = false;
  let endCatchingUp = () => {};

  const now = () => (soundBegan === null ? video.currentTime : (Date.now() - soundBegan) / 1000);

  /** Plays faster or slower by this part. */
  function changeSpeed(part: number, largest: number): void {
    endCatchingUp();
    video.playbackRate = 1 + Math.min(largest, Math.max(-largest, part));
  }

  function moveTo(seconds: number, dueIn = 0): void {
    changeSpeed(0, 0);
    wasFarOff = false;
    if (soundBegan !== null) soundBegan = Date.now() + (dueIn - seconds) * 1000;
    const isPlaying = !video.paused && !video.ended;
    video.currentTime = isPlaying ? seconds + Math.max(0, delays.move - dueIn) : seconds;
    if (isPlaying) justDid = 'move';
  }

  /** Corrects the delay of the video's last start or move by how far it is ahead now. */
  function learn(did: keyof typeof delays, ahead: number): void {
    delays[did] = Math.min(LONGEST_DELAY, Math.max(0, delays[did] - ahead / 2));
  }

  return {
    now,
    moveTo,
    moveDelay: () => delays.move,
    starts() {
      justDid = 'start';
    },
    forget() {
      soundBegan = null;
      changeSpeed(0, 0);
    },
    follow(seconds, at) {
      if (video.seeking || video.ended) return;
      if (video.paused) {
        // Sound and video stand still, and are to go on together. At its very end the video would be
        // over, though its cue is only paused.
        const place = Math.min(seconds + delays.start, video.duration - ROUNDING);
        if (Math.abs(video.currentTime - place) > ROUNDING) video.currentTime = place;
        return;
      }
      soundBegan = at - seconds * 1000;
      const ahead = video.currentTime - now();
      const isFarOff = Math.abs(ahead) > FAR_OFF_SECONDS;
      if (justDid) {
        learn(justDid, ahead);
        justDid = null;
        wasFarOff = isFarOff;
        changeSpeed(-ahead / CATCH_UP.seconds, CATCH_UP.largestChange);
        // The sound may end before it is compared again.
        endCatchingUp = clock.after(CATCH_UP.seconds * 1000, () => changeSpeed(0, 0));
        return;
      }
      if (isFarOff && wasFarOff) {
        moveTo(now());
        return;
      }
      wasFarOff = isFarOff;
      changeSpeed(-ahead / CLOSE_IN_SECONDS, LARGEST_CHANGE);
    },
  };
}
