import type { PictureCommand, VideoPlay, VideoStatus } from '../../bridge/requests/video';
import type { Clock } from '../../morvane-core/clock';
import { errorText } from '../../morvane-core/error-text';
import type { Shown } from '../composition/composition';
import { createStage } from '../composition/stage';
import { createInStep } from './in-step';
import { createLoopTurn } from './loop-turn';
import { createOwnSound } from './own-sound';
import { createReach } from './reach';

/** A running cue's video on this output. */
export interface Picture {
  /**
   * Follows a command. Of several that contradict each other the last one counts, also while the
   * video still loads.
   */
  obey(command: PictureCommand): void;
  /** The picture `by` takes the place of this one, whose cue plays on and is told nothing more. */
  tellReplaced(by: string): void;
  end(): void;
}

/** A report without what all reports of a picture have. */
type Detail<Status = VideoStatus> = Status extends VideoStatus
  ? Omit<Status, 'id' | 'duration' | 'currentTime' | 'hasPicture' | 'isHeard'>
  : never;

const VU_MS = 90;

/**
 * Loads the video and waits at its start, unseen. `onAppear` is called when that is over, with whether
 * there is something to see: a Video cue may play a song.
 */
export function createPicture(
  clock: Clock,
  play: VideoPlay,
  shown: Shown,
  root: HTMLElement,
  onAppear: (isSeen: boolean) => void,
): Picture {
  const video = document.createElement('video');
  const events = new AbortController();
  let wanted: 'wait' | 'play' | 'pause' = 'wait';
  /** The first frame is there. */
  let isReady = false;

  function tell(detail: Detail): void {
    const { duration, currentTime } = video;
    morvaneVideoIPC.send('video-output-status', {
      id: play.id,
      duration: Number.isFinite(duration) ? duration : 0,
      currentTime,
      hasPicture: video.videoWidth > 0,
      isHeard: sound.isHeard(),
      ...detail,
    });
  }

  /** Reports an error. The workspace then ends the cue, so nothing more is reported. */
  function fail(error: unknown, details?: string): void {
    if (events.signal.aborted) return;
    events.abort();
    morvaneVideoIPC.send('video-output-error', { id: play.id, error: errorText(error), details });
  }

  const sound = createOwnSound(clock, video, play.sound, (error) =>
    tell({ type: 'audio-route-muted', error }),
  );
  const inStep = createInStep(clock, video, sound.isHeard);
  const loopTurn = createLoopTurn(clock, video, inStep, () => tell({ type: 'loop' }));
  loopTurn.set(play.loop);
  const reach = createReach(clock, video);
  const stage = createStage({
    video,
    shown,
    root,
    mayShow: (seconds) => loopTurn.mayShow(seconds),
    onPerformance: (how) => tell({ type: 'composition-performance', ...how }),
    onError: fail,
  });

  function appear(): void {
    if (!root.classList.contains('waits')) return;
    root.classList.remove('waits');
    onAppear(video.videoWidth > 0);
  }

  async function begin(): Promise<void> {
    inStep.starts();
    try {
      await video.play();
    } catch (error) {
      // A pause or the end came first.
      if (!(error instanceof DOMException && error.name === 'AbortError')) fail(error);
    }
  }

  async function load(): Promise<void> {
    try {
      await sound.connected;
      if (!events.signal.aborted) video.src = play.src;
    } catch (error) {
      fail(error);
    }
  }

  function readyWhenLoaded(): void {
    if (isReady || video.seeking || video.readyState < HTMLMediaElement.HAVE_CURRENT_DATA) return;
    isReady = true;
    stage.draw();
    tell({ type: 'ready' });
    // The sound plays already, so the workspace moves the picture there, and only then it appears.
    if (wanted === 'play') begin();
  }

  function listen(event: keyof HTMLMediaElementEventMap, listener: () => void): void {
    video.addEventListener(event, listener, { signal: events.signal });
  }
  listen('loadeddata', readyWhenLoaded);
  listen('seeking', () => reach.note());
  listen('seeked', () => {
    if (isReady && wanted !== 'wait') appear();
    readyWhenLoaded();
    stage.draw();
    inStep.plays();
    tell({ type: 'seeked' });
  });
  listen('playing', () => {
    inStep.plays();
    tell({ type: 'playing' });
  });
  listen('pause', () => {
    if (!video.ended) tell({ type: 'paused' });
  });
  listen('ended', () => {
    const fault = reach.getFault();
    if (fault !== '') fail(fault);
    else if (!loopTurn.turnAtEnd()) morvaneVideoIPC.send('video-output-ended', { id: play.id });
    // A paused video has only been moved to its end.
    else if (wanted === 'play') begin();
  });
  listen('error', () => {
    const seconds = inStep.now();
    if (video.error?.code === MediaError.MEDIA_ERR_DECODE && sound.leaveOut()) {
      isReady = false;
      video.currentTime = seconds;
      return;
    }
    const error = 'The file is missing, damaged or of a kind that can’t be played';
    fail(error, `${play.src}: ${video.error?.message}`);
  });
  const endMeter = clock.every(VU_MS, () => {
    if (!video.ended) reach.note();
    // The workspace shows how loud a video is, and awaits its end. A silent loop has neither.
    if (sound.isHeard() || !loopTurn.loops) tell({ type: 'vu', ...sound.getLevel() });
  });

  root.classList.add('waits');
  video.preload = 'auto';
  video.currentTime = play.startAtSeconds;
  load();

  return {
    obey(command) {
      switch (command.command) {
        case 'resume':
          wanted = 'play';
          if (!isReady) return;
          begin();
          // This ends the picture at once where a younger film is seen.
          appear();
          return;
        case 'pause':
          if (wanted === 'play') wanted = 'pause';
          video.pause();
          inStep.forget();
          return;
        case 'seek':
          inStep.moveTo(command.seconds);
          return;
        case 'follow':
          inStep.follow(loopTurn.toPass(command.seconds), command.at);
          return;
        case 'volume':
          sound.setVolume(command.volume, command.rampMs);
          return;
        case 'set-loop-state':
          loopTurn.set(command.loop);
      }
    },

    tellReplaced: (by) => tell({ type: 'replaced', by }),

    end() {
      events.abort();
      endMeter();
      sound.end();
      loopTurn.end();
      inStep.forget();
      stage.end();
      video.pause();
      // Lets go of the file.
      video.removeAttribute('src');
      video.load();
      root.remove();
    },
  };
}
