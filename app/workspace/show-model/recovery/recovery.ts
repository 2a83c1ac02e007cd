import type { WhoseSnapshot } from '../../../bridge/requests/shows';
import { createQueue } from '../../../morvane-core/queue';
import type { Needs } from '../../services';
import type { Recovery } from '..';
import type { ShowWork } from '../files/show-work';
import { type Consequence, type ShowEvent, snapshotsAfter } from './snapshot-rules';
import { createSnapshotWriter } from './snapshot-writer';

/** Has the snapshots follow what happens to the open show. */
export interface ShowFollower {
  /** Resolves when the snapshot is gone that the event has ended. Offers are made meanwhile. */
  follow(event: ShowEvent): Promise<void>;
}

export function createRecovery(
  services: Needs<'bridge' | 'clock' | 'log' | 'settings' | 'show' | 'mixer' | 'workspaceWindow'>,
  work: Pick<ShowWork, 'askToLeave'>,
): Recovery & ShowFollower {
  const writer = createSnapshotWriter(services);
  const oneOffer = createQueue();
  let isStarted = false;
  let latest: Consequence['offers'] = [];

  /** Answers whether the operator wants the snapshot. Without an answer it stays. */
  async function offer(whose: WhoseSnapshot): Promise<boolean> {
    const { bridge, workspaceWindow, show } = services;
    const reply = await bridge.getRecoveryCandidate(whose);
    const candidate = reply.ok ? reply.candidate : null;
    if (!candidate) return false;
    const { id, projectName, projectPath, hasLostFile, data } = candidate;
    while (await workspaceWindow.confirm({ action: 'openRecovery', projectName })) {
      const agreement = await work.askToLeave('Open Project');
      // An operator who rather keeps what they have begun since is asked again: the snapshot of
      // that work may come in the place of this one.
      if (!agreement) continue;
      const how = { source: 'project.recovery', unsaved: true, hasLostFile, agreement } as const;
      await show.loadProjectFromPayload({ path: projectPath || null, data, waitedMs: 0 }, how);
      return true;
    }
    await bridge.discardRecoveryCandidate(id);
    return false;
  }

  async function makeOffers(offers: Consequence['offers']): Promise<void> {
    // Nothing may be written in the place of a snapshot that still waits for its answer.
    const goOn = writer.pause();
    latest = offers;
    try {
      await oneOffer(async () => {
        for (const whose of offers) {
          // Another show may have been opened meanwhile, with offers of its own.
          if (latest !== offers || (await offer(whose))) return;
        }
      });
    } catch (error) {
      console.warn('Recovery check failed', error);
    } finally {
      goOn();
    }
  }

  async function follow(event: ShowEvent): Promise<void> {
    // Until the page has started, no snapshot is its own, and the start makes all offers at once.
    if (!isStarted) return;
    const path = services.show.file.path ?? '';
    const { clears, offers } = snapshotsAfter(event, { path, own: writer.own });
    if (event === 'recovered') writer.takeOver();
    else writer.letGo();
    const cleared = clears === null ? null : services.bridge.clearRecoverySnapshot(clears);
    if (offers.length > 0) makeOffers(offers);
    await cleared;
  }

  return {
    startRecovery(event) {
      isStarted = true;
      writer.start();
      follow(event);
    },
    follow,
  };
}
