import { midiProfiles } from '../../morvane-core/settings/midi-profiles';
import type { Needs } from '../services';

/** Whether the settings let what comes from this source act on the show. */
export function externalTriggerAllowed(
  { settings }: Needs<'settings'>,
  source = 'external',
): boolean {
  const { osc, midi, timecode, remote, externalTriggers } = settings.document.control;
  if (!externalTriggers.enabled) return false;
  if (source === 'osc') return osc.enabled && osc.receive;
  if (source === 'midi') return midiProfiles(midi).some((one) => one.enabled && one.receive);
  if (source === 'timecode') return timecode.enabled;
  return source === 'remote' ? remote.enabled : true;
}
