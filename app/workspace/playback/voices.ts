import type { Services } from '../services';
import { type Deck, type ReadyMedia, type Run, untilResumed } from './run/run';

/**
 * Lets readied voices sound and pictures appear in the same moment, once `leader` isn't paused, each
 * from where it is to begin by then.
 */
export async function releaseMedia(
  ready: readonly ReadyMedia[],
  leader: Run,
  { transport, video }: Pick<Services, 'transport' | 'video'>,
): Promise<void> {
  let moved: readonly ReadyMedia[];
  do {
    await untilResumed(leader);
    moved = ready.filter(({ run, at }) => run.startAtSeconds !== at);
    for (const media of moved) {
      media.at = media.run.startAtSeconds;
      video.seek(media.run, media.at);
    }
    await Promise.all(moved.map(({ run, at }) => transport.seek(run, at)));
  } while (moved.length > 0);
  const runs = ready.map(({ run }) => run);
  const heard = transport.release(runs);
  video.release(runs);
  await heard;
}

/** A voice of a native engine. */
export function voiceOf(run: Run, transport: Services['transport']): Deck {
  return {
    pause: () => transport.pause(run),
    resume: () => transport.resume(run),
    seek: (seconds) => transport.seek(run, seconds),
    releaseLoop: () => transport.releaseLoop(run),
    stop: () => transport.finalizeNativeAudioPlayback(run),
  };
}
