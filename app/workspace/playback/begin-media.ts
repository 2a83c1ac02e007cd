import type { Engine } from './engine';
import { isMediaOver } from './run/phase';
import { type ReadyMedia, type Run, untilResumed } from './run/run';

/**
 * Lets readied voices sound and pictures appear in the same moment, once `leader` isn't paused, each
 * from where it is to begin by then. What a jump moves on the way stays together.
 */
export async function beginMedia(
  ready: readonly ReadyMedia[],
  leader: Run,
  { services, seekMedia }: Pick<Engine, 'services' | 'seekMedia'>,
): Promise<void> {
  const { transport, video } = services;
  await untilResumed(leader);
  for (let moved = takeMoved(ready); moved.length > 0; moved = takeMoved(ready)) {
    for (const { run, at } of moved) video.seek(run, at);
    await transport.seek(moved.map(({ run, at }) => ({ active: run, seconds: at })));
    await untilResumed(leader);
  }
  const runs = ready.map(({ run }) => run);
  const heard = transport.begin(runs);
  video.begin(runs);
  await heard;
  // Nobody waits for it: the cues have begun.
  void seekMedia(takeMoved(ready).map(({ run, at }) => ({ run, seconds: at })));
}

/** Those that are to begin elsewhere by now, with their new places. */
function takeMoved(ready: readonly ReadyMedia[]): readonly ReadyMedia[] {
  const moved = ready.filter(({ run, at }) => run.startAtSeconds !== at && !isMediaOver(run));
  for (const media of moved) media.at = media.run.startAtSeconds;
  return moved;
}
