import type { Clock } from '../../morvane-core/clock';

export interface ThumbnailOptions {
  /** Seconds. */
  time?: number;
  /** Pixels. */
  width?: number;
}

const LONGEST_WAIT_MS = 7000;
/** Seconds. The very last frame of a file can't always be shown. */
const BEFORE_END = 0.05;

/** One picture of a video as the address of a JPEG; empty when it can't be had in time. */
export async function makeThumbnail(
  clock: Pick<Clock, 'after'>,
  source: string,
  { time = 0, width = 320 }: ThumbnailOptions,
): Promise<string> {
  const video = document.createElement('video');
  let stopWaiting = () => {};
  const failed = new Promise<never>((_, reject) => {
    video.onerror = reject;
    stopWaiting = clock.after(LONGEST_WAIT_MS, () => reject(new Error('It took too long.')));
  });
  const next = (event: string) =>
    Promise.race([
      failed,
      new Promise((resolve) => video.addEventListener(event, resolve, { once: true })),
    ]);
  try {
    Object.assign(video, { muted: true, playsInline: true, preload: 'metadata', src: source });
    await next('loadedmetadata');
    const sought = next('seeked');
    video.currentTime = Math.min(time, Math.max(0, video.duration - BEFORE_END));
    await sought;
    return draw(video, Math.max(160, width || 320));
  } catch {
    return '';
  } finally {
    stopWaiting();
    video.onerror = null;
    video.pause();
    // Without this, the player would keep the file open.
    video.removeAttribute('src');
    video.load();
  }
}

function draw(video: HTMLVideoElement, width: number): string {
  const { videoWidth, videoHeight } = video;
  const canvas = document.createElement('canvas');
  canvas.width = width;
  const ratio = videoWidth > 0 && videoHeight > 0 ? videoHeight / videoWidth : 9 / 16;
  canvas.height = Math.max(90, Math.round(width * ratio));
  canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/jpeg', 0.82);
}
