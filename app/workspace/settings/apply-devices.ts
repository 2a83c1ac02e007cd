import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import { errorText } from '../../morvane-core/error-text';
import type { SettingsDocument } from '../../morvane-core/settings/document';
import { mergeSettings } from '../../morvane-core/settings/merge';
import type { ProjectSettings } from '../../morvane-core/shows/project-profiles';
import type { Needs } from '../services';
import type { ApplySettings } from './apply-settings';

/**
 * Lays the devices of the open show over these settings, and has the workspace go by that at once.
 * Resolves when the settings file has them, too, or can't take them. Never rejects.
 */
export async function applyDevices(
  { bridge, log }: Needs<'bridge' | 'log'>,
  apply: ApplySettings,
  settings: DeepReadonly<SettingsDocument>,
  devices: ProjectSettings,
  source: string,
): Promise<void> {
  apply(mergeSettings(settings, devices), source);
  try {
    // The main process goes by them also when the file can't take them.
    const reply = await bridge.saveSettings({ ...devices });
    if (!reply.ok) throw new Error(reply.error);
  } catch (error) {
    log(`The devices of this show were not stored in the settings: ${errorText(error)}`);
  }
}
