import type { OutputSound } from '../../bridge/requests/video';
import type { Clock } from '../../morvane-core/clock';
import { errorText } from '../../morvane-core/error-text';

/** The sound of a video that its output plays itself. */
export interface OwnSound {
  /**
   * Resolves when the sound goes to its device. The film is loaded only then, or the browser would
   * play it on another. Where the device can't be used, the film is silent, or this rejects if it
   * has to be heard.
   */
  readonly connected: Promise<void>;
  /** Whether the output plays any sound of the film, which has loaded by then: it may hold none. */
  isHeard(): boolean;
  /** Moves the volume there on a straight line. */
  setVolume(volume: number, rampMs: number): void;
  /** Something that moves while the video sounds. The browser doesn't tell how loud it is. */
  getLevel(): { l: number; r: number };
  /**
   * One damaged byte of its sound ends a film in the browser, also when the sound is heard from
   * elsewhere. This loads the film again without. False when it is to be heard here, or that was done.
   */
  leaveOut(): boolean;
  end(): void;
}

/** A sound track of a film, which the browser's types don't know yet. */
interface AudioTrack {
  enabled: boolean;
}

const STEP_MS = 10;

export function createOwnSound(
  clock: Clock,
  video: HTMLVideoElement,
  sound: OutputSound | null,
  onMuted: (error: string) => void,
): OwnSound {
  let endRamp = () => {};
  let isLeftOut = false;
  video.muted = sound === null;
  video.volume = limited(sound?.volume ?? 1);

  async function connect(): Promise<void> {
    // A film sounds on the default device by itself.
    if (!sound?.audioSinkId) return;
    try {
      await (video as { setSinkId?(id: string): Promise<void> }).setSinkId?.(sound.audioSinkId);
    } catch (error) {
      const text = errorText(error);
      if (!sound.allowSilentVideoOnAudioRouteFailure) {
        throw new Error(`Unable to route video audio to selected device: ${text}`);
      }
      video.muted = true;
      onMuted(text);
    }
  }

  /** The film's sound tracks; undefined where the browser doesn't tell them. */
  const getTracks = () => (video as { audioTracks?: ArrayLike<AudioTrack> }).audioTracks;
  const isHeard = () => !video.muted && getTracks()?.length !== 0;

  return {
    connected: connect(),
    isHeard,

    setVolume(volume, rampMs) {
      endRamp();
      const [from, to, begun] = [video.volume, limited(volume), clock.now()];
      const step = () => {
        const part = rampMs > 0 ? Math.min(1, (clock.now() - begun) / rampMs) : 1;
        video.volume = from + (to - from) * part;
        if (part === 1) endRamp();
      };
      endRamp = rampMs > 0 ? clock.every(STEP_MS, step) : () => {};
      step();
    },

    getLevel() {
      if (!isHeard() || video.paused || video.ended) return { l: 0, r: 0 };
      const { currentTime: t } = video;
      const l = 0.1 + (Math.sin(21 * t) + 1) * 0.04 + (Math.sin(47 * t) + 1) * 0.025;
      return { l, r: l * 0.92 };
    },

    leaveOut() {
      if (sound || isLeftOut) return false;
      isLeftOut = true;
      const leaveOut = () => {
        for (const track of Array.from(getTracks() ?? [])) track.enabled = false;
      };
      video.addEventListener('loadedmetadata', leaveOut, { once: true });
      video.load();
      return true;
    },

    end: () => endRamp(),
  };
}

function limited(volume: number): number {
  return Math.min(1, Math.max(0, volume));
}
