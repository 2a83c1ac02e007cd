import { createQueue } from '../../../morvane-core/queue';
import type { Needs } from '../../services';
import type { Recovery } from '..';
import { buildShowSavePayload } from './show-payload';
import type { ShowWork } from './show-work';

export function createRecovery(
  services: Needs<'bridge' | 'clock' | 'settings' | 'show' | 'mixer' | 'cueList'>,
  work: Pick<ShowWork, 'inTurn'>,
): Recovery {
  /** The shows, by path, whose snapshots this page has written or opened. */
  const own = new Set<string>();
  /** The shows whose snapshots the operator has yet to decide about. These aren't written over. */
  const undecided = new Set<string>();
  const oneOffer = createQueue();
  let writtenChanges = -1;

  async function write(): Promise<void> {
    const { saved, changes, path } = services.show.file;
    const projectPath = path ?? '';
    if (saved || changes === writtenChanges || undecided.has(projectPath)) return;
    try {
      const data = buildShowSavePayload(services);
      const reply = await services.bridge.writeRecoverySnapshot({
        projectPath,
        data,
        reason: 'interval',
      });
      if (!reply.ok) throw new Error(reply.error);
      writtenChanges = changes;
      own.add(projectPath);
    } catch (error) {
      console.warn('Recovery snapshot failed', error);
    }
  }

  async function offer(ofPath?: string): Promise<void> {
    const { bridge, cueList, show } = services;
    const reply = await bridge.getRecoveryCandidate(ofPath);
    const candidate = reply.ok ? reply.candidate : null;
    if (!candidate?.data || own.has(candidate.projectPath)) return;
    const { id, projectName, projectPath, data } = candidate;
    undecided.add(projectPath);
    try {
      if (await cueList.confirm({ action: 'openRecovery', projectName })) {
        const read = { path: projectPath || null, data };
        const how = { source: 'project.recovery', unsaved: true } as const;
        if (await show.loadProjectFromPayload(read, how)) own.add(projectPath);
      } else {
        await bridge.discardRecoveryCandidate(id);
      }
    } finally {
      undecided.delete(projectPath);
    }
  }

  async function checkForProjectRecovery(projectPath?: string): Promise<void> {
    if (projectPath !== undefined) undecided.add(projectPath);
    try {
      await oneOffer(() => offer(projectPath));
    } catch (error) {
      console.warn('Recovery check failed', error);
    } finally {
      if (projectPath !== undefined) undecided.delete(projectPath);
    }
  }

  return {
    startRecoverySnapshots() {
      const { autoRecovery, intervalMinutes } = services.settings.document.recovery;
      if (autoRecovery) services.clock.every(intervalMinutes * 60_000, () => work.inTurn(write));
    },

    checkForProjectRecovery,

    followOpenedShow(path) {
      own.clear();
      writtenChanges = -1;
      // Nobody waits for the answer: the question can only be seen once the show is loaded.
      if (path) checkForProjectRecovery(path);
    },

    async clearRecoverySnapshots() {
      const paths = [...own];
      own.clear();
      writtenChanges = -1;
      for (const path of paths) await services.bridge.clearRecoverySnapshot(path);
    },
  };
}
