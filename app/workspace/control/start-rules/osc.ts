import { normalizeAutomationOscAddress } from '../../../morvane-core/control/start-rules';
import type { Needs } from '../../services';
import { externalTriggerAllowed } from '../external-triggers';
import type { Listeners } from './listeners';
import { startCues } from './start-cues';

/** Starts the cues that listen to this address. False when none does: it may be a command. */
export function evaluateOscStartRules(
  services: Needs<'settings' | 'playback'>,
  listeners: Listeners,
  address: string,
): boolean {
  const oscAddress = normalizeAutomationOscAddress(address);
  if (!oscAddress || !externalTriggerAllowed(services, 'osc')) return false;
  const cues = listeners.find({ oscAddress });
  startCues(services, cues, { triggerSource: 'called' });
  return cues.length > 0;
}
