import type { DeepReadonly } from '../deep-readonly';
import type { SettingsDocument } from './document';

/**
 * Devices, connections, shortcuts, performance and what new cues get start afresh; the rest stays,
 * like the operator's language.
 */
export function restoreDefaults(
  settings: DeepReadonly<SettingsDocument>,
  defaults: DeepReadonly<SettingsDocument>,
): DeepReadonly<SettingsDocument> {
  const { audio, video, shortcuts, cueDefaults, performance, network, control } = defaults;
  return { ...settings, audio, video, shortcuts, cueDefaults, performance, network, control };
}
