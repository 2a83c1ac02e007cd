import type { SettingsUpdate } from '../../bridge/requests/settings';
import { sanitize } from '../../morvane-core/settings/sanitize';
import { readProjectSettings } from '../../morvane-core/shows/project-profiles';
import type { Needs } from '../services';
import type { AppliedSettings } from './applied-settings';
import { applyDevices } from './apply-devices';
import type { ApplySettings } from './apply-settings';

/** Applies what was saved. What plays goes on, also on an engine that was replaced. */
export async function takeUpdate(
  services: Needs<'bridge' | 'log' | 'show'>,
  applied: AppliedSettings,
  apply: ApplySettings,
  { settings, source }: SettingsUpdate,
): Promise<void> {
  const document = sanitize(settings);
  if (source === 'advanced-set-logging') {
    // Nothing else has changed, and a show may run.
    applied.document = { ...applied.document, advanced: document.advanced };
    return;
  }
  applied.stored = true;
  if (source === 'advanced-restore-defaults') {
    // They took the devices away, which a show that has a file keeps. The main process waits for what
    // is saved here before it closes or opens anything on the network.
    const devices = readProjectSettings(services.show.file.path ? applied.document : document);
    void applyDevices(services, apply, document, devices, source);
    return;
  }
  apply(document, source);
}
