import type { DeepReadonly } from '../deep-readonly';
import type { SettingsDocument } from './document';

/** Devices, shortcuts and what new cues get start afresh; what belongs to the operator stays. */
export function restoreDefaults(
  settings: DeepReadonly<SettingsDocument>,
  defaults: DeepReadonly<SettingsDocument>,
): DeepReadonly<SettingsDocument> {
  const { audio, video, shortcuts, cueDefaults, performance, network, control } = defaults;
  return { ...settings, audio, video, shortcuts, cueDefaults, performance, network, control };
}
