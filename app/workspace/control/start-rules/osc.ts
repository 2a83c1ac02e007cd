import { normalizeAutomationOscAddress } from '../../../morvane-core/control/start-rules';
import type { Needs } from '../../services';
import type { ControlAuthority } from '../control-authority';
import type { Listeners } from './listeners';
import { startCues } from './start-cues';

/** Starts the cues that listen to this address. False when none does: it may be a command. */
export function evaluateOscStartRules(
  services: Needs<'playback'>,
  listeners: Listeners,
  authority: ControlAuthority,
  address: string,
): boolean {
  const oscAddress = normalizeAutomationOscAddress(address);
  if (!oscAddress || !authority.externalTriggerAllowed('osc')) return false;
  const cues = listeners.find({ oscAddress });
  startCues(services, cues);
  return cues.length > 0;
}
