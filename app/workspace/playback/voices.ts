import type { Services } from '../services';
import { type Deck, type ReadyMedia, type Run, untilResumed } from './run';

/**
 * Lets readied voices sound in the same moment, once `leader` isn't paused, each from where it is to
 * begin by then.
 */
export async function releaseVoices(
  voices: readonly ReadyMedia[],
  leader: Run,
  transport: Services['transport'],
): Promise<void> {
  let moved: readonly ReadyMedia[];
  do {
    await untilResumed(leader);
    moved = voices.filter(({ run, at }) => run.startAtSeconds !== at);
    for (const voice of moved) voice.at = voice.run.startAtSeconds;
    await Promise.all(moved.map(({ run, at }) => transport.seek(run, at)));
  } while (moved.length > 0);
  await transport.release(voices.map(({ run }) => run));
}

/** A voice of a native engine. */
export function voiceOf(run: Run, transport: Services['transport']): Deck {
  return {
    pause: () => transport.pause(run),
    resume: () => transport.resume(run),
    seek: (seconds) => transport.seek(run, seconds),
    stop: () => transport.finalizeNativeAudioPlayback(run),
  };
}
