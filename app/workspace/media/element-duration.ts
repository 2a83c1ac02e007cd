import type { Clock } from '../../morvane-core/clock';

const LONGEST_WAIT_MS = { video: 7000, audio: 9000 };

/** The length of the media in seconds, as the browser's player finds it; 0 when it can't tell. */
export function loadMediaDuration(
  clock: Clock,
  source: string,
  kind: 'video' | 'audio',
): Promise<number> {
  const player = document.createElement(kind);
  return new Promise<number>((resolve, reject) => {
    const fail = () => reject(new Error('Failed to load media metadata'));
    const stopWaiting = clock.after(LONGEST_WAIT_MS[kind], fail);
    const settle = (end: () => void) => {
      stopWaiting();
      end();
    };
    player.ondurationchange = () => {
      const { duration } = player;
      // A file that a browser has recorded doesn't tell its length. The player finds it at the end.
      if (duration === Number.POSITIVE_INFINITY) player.currentTime = Number.MAX_SAFE_INTEGER;
      else if (duration >= 0) settle(() => resolve(duration));
    };
    player.onerror = () => settle(fail);
    player.preload = 'metadata';
    player.src = source;
  }).finally(() => {
    player.ondurationchange = null;
    player.onerror = null;
    // Without this, the player would keep the file open.
    player.removeAttribute('src');
    player.load();
  });
}
