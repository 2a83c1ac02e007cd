import { errorText } from '../../morvane-core/error-text';
import type { Needs } from '../services';
import type { Run } from './run/run';

/** Ends all that the run is heard and seen through. Resolves when each has; never rejects. */
export async function stopDecks(run: Run, services: Needs<'watchdogLog'>): Promise<void> {
  const stops = run.decks.splice(0).map(async (deck) => {
    try {
      await deck.stop?.();
    } catch (error) {
      services.watchdogLog('player-release-failed', { cueId: run.id, error: errorText(error) });
    }
  });
  await Promise.all(stops);
}
