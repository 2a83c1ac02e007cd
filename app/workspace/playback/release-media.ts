import type { Needs } from '../services';
import { type ReadyMedia, type Run, untilResumed } from './run/run';

/**
 * Lets readied voices sound and pictures appear in the same moment, once `leader` isn't paused, each
 * from where it is to begin by then.
 */
export async function releaseMedia(
  ready: readonly ReadyMedia[],
  leader: Run,
  { transport, video }: Needs<'transport' | 'video'>,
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
