import { errorText } from '../../../morvane-core/error-text';
import type { Needs } from '../../services';

/** How the running network calls its profiles. */
export interface NetworkNames {
  nameOf(profileId: string): string | undefined;
  /** Asks the main process; whoever asks meanwhile waits for the same answer. */
  refresh(): Promise<void>;
}

export function createNetworkNames({ bridge }: Needs<'bridge'>): NetworkNames {
  let names: ReadonlyMap<string, string> = new Map();
  let running: Promise<void> | null = null;

  async function ask(): Promise<void> {
    try {
      const reply = await bridge.getNetworkStatus();
      if (!reply.ok) throw new Error(reply.error);
      names = new Map(reply.profiles.map(({ profileId, name }) => [profileId, name]));
    } catch (error) {
      console.warn('Unable to refresh Network status', errorText(error));
    }
  }

  return {
    nameOf: (profileId) => names.get(profileId),
    refresh() {
      running ??= ask().finally(() => {
        running = null;
      });
      return running;
    },
  };
}
