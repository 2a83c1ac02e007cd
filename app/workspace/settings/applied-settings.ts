import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import { defaultSettings } from '../../morvane-core/settings/defaults';
import type { SettingsDocument } from '../../morvane-core/settings/document';

/** The one copy of the settings that the page goes by. */
export interface AppliedSettings {
  document: DeepReadonly<SettingsDocument>;
  stored: boolean;
}

export function createAppliedSettings(): AppliedSettings {
  const document = defaultSettings();
  // Until the settings are read, nothing from outside may start cues.
  document.control.externalTriggers.enabled = false;
  return { document, stored: false };
}
