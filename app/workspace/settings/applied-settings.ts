import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import { defaultSettings } from '../../morvane-core/settings/defaults';
import type { SettingsDocument } from '../../morvane-core/settings/document';
import { type RuntimeFlags, runtimeFlags } from '../../morvane-core/settings/runtime-flags';

/** The one copy of the settings that the page goes by. */
export interface AppliedSettings {
  document: DeepReadonly<SettingsDocument>;
  flags: RuntimeFlags;
  stored: boolean;
}

export function createAppliedSettings(): AppliedSettings {
  const document = defaultSettings();
  // Until the settings are read, nothing from outside may start cues.
  const flags = { ...runtimeFlags(document), externalTriggersEnabled: false };
  return { document, flags, stored: false };
}

export function takeDocument(
  applied: AppliedSettings,
  document: DeepReadonly<SettingsDocument>,
): void {
  applied.document = document;
  applied.flags = runtimeFlags(document);
}
