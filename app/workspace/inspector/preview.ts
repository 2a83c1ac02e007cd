import { findElement } from '../../page/find-element';
import type { Needs } from '../services';
import { type Cue, type CueType, forCueType } from '../show-model';

/** Shows the beginning of the selected video, without sound. */
export interface Preview {
  draw(cue: Cue | undefined): void;
  /**
   * Ends the preview, so that it holds no file and takes no processor time, until another cue is
   * selected.
   */
  stopGeneralPreview(): void;
}

/** The preview repeats so many seconds of the video. */
const LOOP_SECONDS = 5;

const WORDS: { readonly [Type in CueType]?: string } = { Audio: 'Audio Cue', Group: 'Group Cue' };

export function createPreview({
  media,
  workspaceWindow,
}: Needs<'media' | 'workspaceWindow'>): Preview {
  const body = findElement('generalPreviewBody');
  let shown = '';
  let video: HTMLVideoElement | null = null;

  function stop(): void {
    if (!video) return;
    video.pause();
    video.removeAttribute('src');
    video.load();
    video = null;
  }

  function say(text: string): void {
    stop();
    body.textContent = text;
  }

  function play(source: string): void {
    const element = document.createElement('video');
    element.muted = true;
    element.playsInline = true;
    element.preload = 'metadata';
    const restart = () => {
      element.currentTime = 0;
      // When the browser refuses to play it, the picture stands still.
      element.play().catch(() => {});
    };
    element.addEventListener('loadedmetadata', restart);
    element.addEventListener('timeupdate', () => {
      const end = Math.min(LOOP_SECONDS, element.duration || LOOP_SECONDS);
      if (element.currentTime >= end) restart();
    });
    element.addEventListener('ended', restart);
    element.addEventListener('error', () => element === video && say('Preview unavailable'), {
      once: true,
    });
    element.src = source;
    body.replaceChildren(element);
    video = element;
  }

  function showImage(source: string, name: string): void {
    const image = document.createElement('img');
    image.alt = name || 'Image preview';
    image.addEventListener('error', () => image.isConnected && say('Preview unavailable'));
    image.src = source;
    body.replaceChildren(image);
  }

  return {
    draw(cue) {
      // The preview is only seen in Show mode.
      const isSeen = !workspaceWindow.canEditWorkspace();
      const type = cue?.type ?? '';
      const source = (cue && isSeen && media.getCueAudioSrc(cue)) || '';
      const next = JSON.stringify([cue?.id, type, source]);
      if (next === shown) return;
      shown = next;
      stop();
      if (type === 'Video' && source) play(source);
      else if (/^image$/i.test(type) && source) showImage(source, cue?.name ?? '');
      else say((cue && forCueType(WORDS, cue)) || 'No Preview');
    },
    stopGeneralPreview() {
      if (video) say('No Preview');
    },
  };
}
