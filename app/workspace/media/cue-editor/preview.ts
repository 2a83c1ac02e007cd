import { errorText } from '../../../morvane-core/error-text';
import { PASS_RATE, toFrame } from '../../../morvane-core/sound/passes';
import {
  type Cue,
  getCueEditorRuntimeModel,
  getCuePasses,
  getDurationSeconds,
  getHeardBefore,
} from '../../show-model';
import { getCueAudioSrc } from '../sources';
import type { Editor } from './editor';
import { createPreviewSound, openPreviewOutput, type PreviewSound } from './preview-sound';

/** Plays the cue as the show would, on this machine's own output and apart from the show. */
export interface Preview {
  canPlay(cue: Cue): boolean;
  isPlaying(cue: Cue): boolean;
  toggle(cue: Cue): void;
  /** Ends the preview. The next one begins at In. */
  stop(): void;
  /** Moves the preview to a share of the media, also while it doesn't play. */
  seekTo(cue: Cue, percent: number): void;
  /** The second of the media that is heard, or where it is paused; null when it isn't loaded. */
  positionOf(cue: Cue): number | null;
  /** The second of the media at which the playhead rests while the preview isn't loaded. */
  idlePositionOf(cue: Cue): number;
  /** To be called whenever the show has changed: what was edited is heard at once. */
  follow(): void;
}

interface Playing {
  cue: Cue;
  source: string;
  sound: PreviewSound;
  /** What the cue plays of its file, as text. */
  signature: string;
}

export function createPreview(editor: Editor): Preview {
  const { services } = editor;
  const { transport, mixer, workspaceWindow } = services;
  let playing: Playing | null = null;
  let output: AudioContext | null = null;
  /** Where the preview of a cue will begin, after it was moved, paused or stopped. */
  let rest: { cue: Cue; seconds: number | 'at In' } | null = null;

  const canPlay = (cue: Cue) => cue.type === 'Audio' && getCueAudioSrc(cue) !== null;
  const inPointOf = (cue: Cue) => getCueEditorRuntimeModel(cue)?.inSeconds ?? 0;
  const restOf = (cue: Cue) => {
    if (rest?.cue !== cue) return null;
    return rest.seconds === 'at In' ? inPointOf(cue) : rest.seconds;
  };
  const secondsOf = ({ sound }: Playing) => sound.frame() / PASS_RATE;
  const signatureOf = (cue: Cue) => JSON.stringify(getCuePasses(cue));

  function play(cue: Cue, seconds: number): void {
    end();
    output ??= openPreviewOutput();
    output.resume().catch(() => {});
    const own: Playing = {
      cue,
      source: getCueAudioSrc(cue) ?? '',
      signature: signatureOf(cue),
      sound: createPreviewSound(output, transport.openPageSound(cue), (error) => {
        if (playing !== own) return;
        if (error) services.log(`The preview of cue ${cue.number} ended: ${errorText(error)}`);
        stop();
      }),
    };
    playing = own;
    rest = null;
    own.sound.setLevel(mixer.getLoudestGain(cue));
    own.sound.playFrom(toFrame(seconds), getCuePasses(cue, null, getHeardBefore(cue, seconds)));
    editor.drawSoon();
  }

  function end(): void {
    playing?.sound.end();
    playing = null;
    // While it is suspended, the output costs nothing.
    output?.suspend().catch(() => {});
  }

  function stop(): void {
    const cue = playing?.cue ?? rest?.cue;
    end();
    rest = cue ? { cue, seconds: 'at In' } : null;
    editor.drawSoon();
  }

  return {
    canPlay,
    stop,
    isPlaying: (cue) => playing?.cue === cue,

    toggle(cue) {
      if (playing?.cue === cue) {
        rest = { cue, seconds: secondsOf(playing) };
        end();
        editor.drawSoon();
      } else if (canPlay(cue)) {
        play(cue, restOf(cue) ?? inPointOf(cue));
      }
    },

    seekTo(cue, percent) {
      const duration = getDurationSeconds(cue);
      if (duration === 0) return;
      const seconds = (duration * percent) / 100;
      if (playing?.cue === cue) {
        const passes = getCuePasses(cue, null, getHeardBefore(cue, seconds));
        playing.sound.playFrom(toFrame(seconds), passes);
      } else {
        rest = { cue, seconds };
      }
      editor.drawSoon();
    },

    positionOf(cue) {
      if (playing?.cue === cue) return secondsOf(playing);
      return null;
    },
    idlePositionOf: (cue) => restOf(cue) ?? 0,

    follow() {
      if (!playing) return;
      const { cue, source, sound, signature } = playing;
      const isGone =
        cue !== editor.cue() ||
        source !== getCueAudioSrc(cue) ||
        !workspaceWindow.canEditWorkspace();
      if (isGone) {
        end();
        rest = null;
        return;
      }
      sound.setLevel(mixer.getLoudestGain(cue));
      const next = signatureOf(cue);
      if (next === signature) return;
      playing.signature = next;
      sound.change(getCuePasses(cue, null, getHeardBefore(cue, secondsOf(playing))));
    },
  };
}
