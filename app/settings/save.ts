import { createQueue } from '../morvane-core/queue';
import { showError } from './messages';
import type { OwnWorkingCopy } from './working-copy';

/** Stores what the operator changed. False when that failed; then the operator has been told. */
export type Save = () => Promise<boolean>;

export function createSave(
  bridge: Pick<PageBridge, 'saveSettings'>,
  copy: Pick<OwnWorkingCopy, 'send'>,
  /** Called when what was stored applies, in the network too. */
  applied: () => void,
): Save {
  const queue = createQueue();
  return () =>
    queue(async () => {
      const changes = copy.send();
      const reply = changes && (await bridge.saveSettings(changes));
      if (reply?.ok) applied();
      if (!reply || reply.ok) return true;
      await showError('Settings were not saved', reply.error ?? '');
      return false;
    });
}
