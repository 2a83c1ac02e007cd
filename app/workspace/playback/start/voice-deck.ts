import type { Transport } from '../../audio-transport';
import type { Deck, Run } from '../run/run';

/** The voice of a native engine. */
export function createVoiceDeck(run: Run, transport: Transport): Deck {
  return {
    kind: 'voice',
    releaseLoop: () => transport.releaseLoop(run),
    stop: () => transport.finalizeNativeAudioPlayback(run),
  };
}
