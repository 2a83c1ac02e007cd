import type { Needs } from '../services';
import { buildShowSavePayload } from './show-payload';
import type { ShowWork } from './show-work';

/** Keeps unsaved work through a crash. */
export interface Recovery {
  /** From now on writes a snapshot every few minutes while there are unsaved changes. */
  startRecoverySnapshots(): void;
  /** Offers what a crash has left. Without an answer it stays for the next start. */
  checkForProjectRecovery(which: { untitledOnly: boolean }): Promise<void>;
  /**
   * The changes of this show are no longer wanted. A snapshot that the operator has never been
   * asked about stays.
   */
  clearRecoverySnapshot(path: string | null): Promise<void>;
}

export function createRecovery(
  services: Needs<'bridge' | 'clock' | 'settings' | 'show' | 'mixer' | 'cueList'>,
  work: Pick<ShowWork, 'inTurn'>,
): Recovery {
  /** The shows whose snapshots this page wrote or opened. */
  const own = new Set<string>();
  let offered: string | null = null;
  let writtenChanges = -1;

  async function write(): Promise<void> {
    const { saved, changes, path } = services.show.file;
    const projectPath = path ?? '';
    if (saved || changes === writtenChanges || projectPath === offered) return;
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

  return {
    startRecoverySnapshots() {
      const { autoRecovery, intervalMinutes } = services.settings.document.recovery;
      if (autoRecovery) services.clock.every(intervalMinutes * 60_000, () => work.inTurn(write));
    },

    async checkForProjectRecovery(which) {
      const { bridge, cueList, show } = services;
      try {
        const reply = await bridge.getRecoveryCandidate();
        const candidate = reply.ok ? reply.candidate : null;
        if (!candidate?.data || (which.untitledOnly && candidate.projectPath)) return;
        const { id, projectName, projectPath, data } = candidate;
        offered = projectPath;
        if (await cueList.confirm({ action: 'openRecovery', projectName })) {
          const read = { path: projectPath || null, data };
          const how = { source: 'project.recovery', unsaved: true } as const;
          if (await show.loadProjectFromPayload(read, how)) own.add(projectPath);
        } else {
          await bridge.discardRecoveryCandidate(id);
        }
      } catch (error) {
        console.warn('Recovery check failed', error);
      } finally {
        offered = null;
      }
    },

    async clearRecoverySnapshot(path) {
      writtenChanges = -1;
      if (own.delete(path ?? '')) await services.bridge.clearRecoverySnapshot(path ?? '');
    },
  };
}
