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
const LONGEST_DELAY = 1;
const ROUNDING = 0.005;

/**
 * How long a video takes to begin playing, and to go on from somewhere else, in seconds. Every
 * picture of this output learns it a little better.
 */
const delays = { start: 0, move: 0 };

export function createInStep(video: HTMLVideoElement): InStep {
  /** When the sound was at 0, by the system's clock. */
  let soundBegan: number | null = null;
  let justDid: keyof typeof delays | null = null;
  let wasFarOff = false;

  const now = () => (soundBegan === null ? video.currentTime : (Date.now() - soundBegan) / 1000);

  function moveTo(seconds: number, dueIn = 0): void {
    video.playbackRate = 1;
    wasFarOff = false;
    if (soundBegan !== null) soundBegan = Date.now() + (dueIn - seconds) * 1000;
    const isPlaying = !video.paused && !video.ended;
    video.currentTime = isPlaying ? seconds + Math.max(0, delays.move - dueIn) : seconds;
    if (isPlaying) justDid = 'move';
  }

  /** Corrects the delay of the video's last start or move by how far it is ahead now. */
  function learn(ahead: number): void {
    if (justDid) {
      delays[justDid] = Math.min(LONGEST_DELAY, Math.max(0, delays[justDid] - ahead / 2));
    }
    justDid = null;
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
    },
    follow(seconds, at) {
      if (video.seeking || video.ended) return;
      if (video.paused) {
        // Sound and video stand still, and are to go on together.
        const place = seconds + delays.start;
        if (Math.abs(video.currentTime - place) > ROUNDING) video.currentTime = place;
        return;
      }
      soundBegan = at - seconds * 1000;
      const ahead = video.currentTime - now();
      learn(ahead);
      const isFarOff = Math.abs(ahead) > FAR_OFF_SECONDS;
      if (isFarOff && wasFarOff) {
        moveTo(now());
        return;
      }
      wasFarOff = isFarOff;
      const change = Math.min(LARGEST_CHANGE, Math.max(-LARGEST_CHANGE, ahead / CLOSE_IN_SECONDS));
      video.playbackRate = 1 - change;
    },
  };
}
