/*
 * Builds the settings service around one `applied` object, which loading, updates from the bridge
 * and single values all change. Loading and updates wait for each other in one queue, while a
 * whole document, a show's devices or a single value is applied at once, past the queue.
 */
import { createQueue } from '../../morvane-core/queue';
import { withValue } from '../../morvane-core/settings/path';
import type { ProjectSettings } from '../../morvane-core/shows/project-profiles';
import type { Settings } from '.';
import { createAppliedSettings } from './applied-settings';
import { applyDevices } from './apply-devices';
import { type ApplyNeeds, createApplySettings } from './apply-settings';
import { loadSettings } from './load-settings';
import { takeUpdate } from './settings-updates';

export function createSettings(services: ApplyNeeds): Settings {
  const applied = createAppliedSettings();
  const applyRuntimeSettings = createApplySettings(services, applied);
  // Documents are applied in the order in which they came, however long each takes.
  const queue = createQueue();

  // `applied` itself becomes the service: what the helpers later assign to `applied.document`
  // shows in `settings.document`. A spread copy would stay at the defaults.
  return Object.assign(applied, {
    applyRuntimeSettings,
    loadRuntimeSettings: () => queue(() => loadSettings(services, applied, applyRuntimeSettings)),
    bindRuntimeSettingsBridge() {
      services.bridge.onSettingsUpdated((update) => {
        queue(() => takeUpdate(services, applied, applyRuntimeSettings, update));
      });
    },
    applyDevices: (devices: ProjectSettings, source: string) =>
      applyDevices(services, applyRuntimeSettings, applied.document, devices, source),
    set(path: string, value: unknown, source: string) {
      // 'audio.masterDb' is split into ['audio', 'masterDb']. The areas aren't called as for a
      // whole document; they get just the event.
      applied.document = withValue(applied.document, path.split('.'), value);
      services.control.emit('settings.runtime.applied', { source });
    },
  });
}
