import type { Clock } from '../../morvane-core/clock';

/**
 * Keeps a video in step with its sound, which plays elsewhere and by another clock, or with the song
 * that it was started with.
 */
export interface InStep {
  /** The second at which the video should be. */
  now(): number;
  /** Moves the video to this second, at which it is due in so many seconds. */
  moveTo(seconds: number, dueIn?: number): void;
  /** How long a playing video takes to go somewhere else, in seconds. */
  moveDelay(): number;
  /** To be called before the video plays on. */
  starts(): void;
  /** To be called when the video plays, after a start or a move. */
  plays(): void;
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
/**
 * A start leaves more to catch up with, which is done before anybody notices. What can't be done by
 * then takes a move, or longer where moves are slow.
 */
const CATCH_UP = { largestChange: 0.1, seconds: 0.8 };
const FARTHEST_CATCH_UP = CATCH_UP.largestChange * CATCH_UP.seconds;
/** The time of a video that has just begun to play isn't steady yet. */
const SETTLE_MS = 80;
const LONGEST_DELAY = 1;
/**
 * On a busy machine a move may take seconds, and is late by these: with one after the other the
 * picture would stand still to its end. So it plays on, and moves only where it is this far off.
 */
const FAR_OFF_WHERE_SLOW = 5;
/** News that seems to have been on its way for longer was sent before the time of day was set. */
const LONGEST_WAY_MS = 10_000;
/** A move counts as longer by this part: better too early, which nobody sees, than too late. */
const RESERVE = 1.2;
const ROUNDING = 0.005;

/**
 * How long a video takes to begin playing, and to go somewhere else, in seconds. Every picture of
 * this output learns it a little better.
 */
const delays = { start: 0, move: 0.1 };

/**
 * `isHeard`: whether the video sounds itself. Then it goes by its own clock until it is told where to
 * be, and only jumps: another speed would be heard.
 */
export function createInStep(
  clock: Clock,
  video: HTMLVideoElement,
  isHeard: () => boolean,
): InStep {
  /** When the sound was at 0, by this page's clock: somebody may set the time of day. */
  let soundBegan: number | null = null;
  /** What the video does until it is in step. It waits until somebody says where its sound is. */
  let doing: 'start' | 'move' | 'wait' | null = null;
  let movedAt = 0;
  /** How far ahead of its sound the video stands in a pause, for the time that its start takes. */
  let lead = 0;
  let wasFarOff = false;
  let stopWaiting = () => {};
  let endCatchingUp: (() => void) | null = null;

  // It plays at another speed only while nobody hears it. To keep its pitch all the same, the browser
  // would set it back by 25 ms at each change.
  video.preservesPitch = false;

  const now = () => (soundBegan === null ? video.currentTime : (clock.now() - soundBegan) / 1000);

  function wait(ms: number, then: () => void): void {
    stopWaiting();
    stopWaiting = clock.after(ms, then);
  }

  /** Plays faster or slower by this part. */
  function changeSpeed(part: number, most: number): void {
    endCatchingUp?.();
    endCatchingUp = null;
    const largest = isHeard() ? 0 : most;
    video.playbackRate = 1 + Math.min(largest, Math.max(-largest, part));
  }

  function catchUp(ahead: number): void {
    const { largestChange } = CATCH_UP;
    const seconds = Math.max(CATCH_UP.seconds, Math.abs(ahead) / largestChange);
    changeSpeed(-ahead / seconds, largestChange);
    // The sound may end before it is compared again.
    endCatchingUp = clock.after(seconds * 1000, () => changeSpeed(0, 0));
  }

  const isSlow = () => delays.move >= LONGEST_DELAY;

  /** Whether nothing but a move brings the video into step. */
  function needsMove(ahead: number, farthest: number): boolean {
    return Math.abs(ahead) > (isSlow() ? FAR_OFF_WHERE_SLOW : farthest);
  }

  function moveTo(seconds: number, dueIn = 0): void {
    stopWaiting();
    changeSpeed(0, 0);
    wasFarOff = false;
    doing = null;
    lead = 0;
    const isPlaying = !video.paused && !video.ended;
    video.currentTime = isPlaying ? seconds + Math.max(0, delays.move - dueIn) : seconds;
    if (isHeard() && soundBegan === null) return;
    movedAt = clock.now();
    // At the end of its media a video stands still, and its sound goes on.
    if (isPlaying || soundBegan !== null) soundBegan = movedAt + (dueIn - seconds) * 1000;
    if (!isPlaying) return;
    doing = 'move';
    // The video stands still until its sound is there, too: no two moves take equally long.
    video.playbackRate = 0;
  }

  function arrive(): void {
    const wasSlow = isSlow();
    const took = Math.min(LONGEST_DELAY, (clock.now() - movedAt) / 1000);
    delays.move = Math.max(RESERVE * took, (delays.move + took) / 2);
    const early = video.currentTime - now();
    // A late video moves once more, but not where moves are slow: it would be late each time. Nor
    // behind its end: it would jump there and never be over.
    if (early < -FARTHEST_CATCH_UP && !wasSlow && now() < video.duration) {
      moveTo(now());
      return;
    }
    wait(early * 1000, () => {
      changeSpeed(0, 0);
      settle();
    });
  }

  function settle(): void {
    wait(SETTLE_MS, () => {
      if (soundBegan === null) doing = 'wait';
      else comeIntoStep();
    });
  }

  function comeIntoStep(): void {
    const isStart = doing !== 'move';
    doing = null;
    const ahead = video.currentTime - now();
    // A video that sounds itself can only move, and does so at its start even where that is slow.
    const isFarOff = isHeard()
      ? Math.abs(ahead) > FAR_OFF_SECONDS
      : needsMove(ahead, FARTHEST_CATCH_UP);
    if (isStart) {
      const took = Math.min(LONGEST_DELAY, Math.max(0, lead - ahead));
      delays.start = (delays.start + took) / 2;
      // A move begins with a start.
      delays.move = Math.max(delays.move, RESERVE * took);
    }
    if (isStart && isFarOff) moveTo(now());
    else catchUp(ahead);
  }

  function compare(): void {
    const ahead = video.currentTime - now();
    const isFarOff = Math.abs(ahead) > FAR_OFF_SECONDS;
    const isSure = isFarOff && wasFarOff;
    if (isSure && needsMove(ahead, FAR_OFF_SECONDS)) {
      moveTo(now());
      return;
    }
    wasFarOff = isFarOff;
    if (endCatchingUp || isSure) catchUp(ahead);
    else changeSpeed(-ahead / CLOSE_IN_SECONDS, LARGEST_CHANGE);
  }

  return {
    now,
    moveTo,
    moveDelay: () => delays.move,
    starts() {
      stopWaiting();
      changeSpeed(0, 0);
      doing = 'start';
    },
    plays() {
      if (video.paused || video.seeking) return;
      if (doing === 'move') arrive();
      else if (doing === 'start') settle();
    },
    forget() {
      soundBegan = null;
      lead = 0;
      stopWaiting();
      changeSpeed(0, 0);
    },
    follow(seconds, at) {
      const onItsWay = clock.date().getTime() - at;
      if (video.ended || Math.abs(onItsWay) > LONGEST_WAY_MS) return;
      if (!video.paused) {
        soundBegan = clock.now() - onItsWay - seconds * 1000;
        if (doing === 'wait') comeIntoStep();
        else if (!doing) compare();
      } else if (!video.seeking) {
        // Sound and video stand still, and are to go on together. At its very end the video would be
        // over, though its cue is only paused.
        lead = delays.start;
        const place = Math.min(seconds + lead, video.duration - ROUNDING);
        if (Math.abs(video.currentTime - place) > ROUNDING) video.currentTime = place;
      }
    },
  };
}
