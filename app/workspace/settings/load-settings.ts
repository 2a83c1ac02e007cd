import type { Needs } from '../services';
import type { AppliedSettings } from './applied-settings';
import type { ApplySettings } from './apply-settings';

/** Applies what the file holds, or the defaults when it can't be read. */
export async function loadSettings(
  { bridge, log }: Needs<'bridge' | 'log'>,
  applied: AppliedSettings,
  apply: ApplySettings,
): Promise<void> {
  const reply = await bridge.getRuntimeSettings();
  if (reply.ok) applied.stored = true;
  else log(`Settings could not be read: ${reply.error}`);
  apply('settings' in reply ? reply.settings : {}, 'startup');
}
