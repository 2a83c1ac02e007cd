/** Keeps a playing video in step with its sound, which plays by another clock. */
export interface InStep {
  /**
   * Goes to this second. A playing video stands there, once it shows it, as if it had been due in so
   * many seconds and never waited.
   */
  moveTo(seconds: number, dueIn?: number): void;
  /** How long a playing video takes to go somewhere else, in seconds. */
  delay(): number;
  /** The sound is at this second now. */
  follow(seconds: number): void;
}

/** What is further off is no drift. */
const FAR_OFF_SECONDS = 0.25;
/** Nobody sees a speed that differs by so little. */
const LARGEST_CHANGE = 0.01;
/** Until then it is told anew where the sound is. */
const CLOSE_IN_SECONDS = 5;

export function createInStep(video: HTMLVideoElement): InStep {
  let delay = 0;
  let wasFarOff = false;
  let endMeasuring = () => {};

  function moveTo(seconds: number, dueIn = 0): void {
    endMeasuring();
    video.playbackRate = 1;
    wasFarOff = false;
    const due = performance.now() + dueIn * 1000;
    const isPlaying = !video.paused && !video.ended;
    video.currentTime = isPlaying ? seconds + Math.max(0, delay - dueIn) : seconds;
    if (!isPlaying) return;
    const measure = () => {
      const late = (performance.now() - due) / 1000 - (video.currentTime - seconds);
      delay = Math.min(FAR_OFF_SECONDS, Math.max(0, delay + late / 2));
    };
    video.addEventListener('playing', measure, { once: true });
    endMeasuring = () => video.removeEventListener('playing', measure);
  }

  return {
    moveTo,
    delay: () => delay,
    follow(seconds) {
      if (video.paused || video.seeking || video.ended) return;
      const ahead = video.currentTime - seconds;
      const isFarOff = Math.abs(ahead) > FAR_OFF_SECONDS;
      if (isFarOff && wasFarOff) {
        moveTo(seconds);
        return;
      }
      wasFarOff = isFarOff;
      const change = Math.min(LARGEST_CHANGE, Math.max(-LARGEST_CHANGE, ahead / CLOSE_IN_SECONDS));
      video.playbackRate = 1 - change;
    },
  };
}
