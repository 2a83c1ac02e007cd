import type { Needs } from '../services';
import { type ReadyMedia, type Run, untilResumed } from './run/run';

/**
 * Lets readied voices sound and pictures appear in the same moment, once `leader` isn't paused, each
 * from where it is to begin by then.
 */
export async function beginMedia(
  ready: readonly ReadyMedia[],
  leader: Run,
  { transport, video }: Needs<'transport' | 'video'>,
): Promise<void> {
  const findMoved = () => ready.filter(({ run, at }) => run.startAtSeconds !== at);
  await untilResumed(leader);
  for (let moved = findMoved(); moved.length > 0; moved = findMoved()) {
    for (const media of moved) {
      media.at = media.run.startAtSeconds;
      video.seek(media.run, media.at);
    }
    await transport.seek(moved.map(({ run, at }) => ({ active: run, seconds: at })));
    await untilResumed(leader);
  }
  const runs = ready.map(({ run }) => run);
  const heard = transport.begin(runs);
  video.begin(runs);
  await heard;
}
