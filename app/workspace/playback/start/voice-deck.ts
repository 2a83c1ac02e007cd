import type { Transport } from '../../audio-transport';
import type { Deck, Run } from '../run/run';

/** The voice of a native engine, as pause, seek and stop know it. */
export function createVoiceDeck(run: Run, transport: Transport): Deck {
  return {
    pause: () => transport.pause(run),
    resume: () => transport.resume(run),
    seek: (seconds) => transport.seek(run, seconds),
    releaseLoop: () => transport.releaseLoop(run),
    stop: () => transport.finalizeNativeAudioPlayback(run),
  };
}
