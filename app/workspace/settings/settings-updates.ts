import type { SettingsUpdate } from '../../bridge/requests/settings';
import { sanitize } from '../../morvane-core/settings/sanitize';
import { readProjectSettings } from '../../morvane-core/shows/project-profiles';
import type { Needs } from '../services';
import type { AppliedSettings } from './applied-settings';
import { applyDevices } from './apply-devices';
import type { ApplySettings } from './apply-settings';

const REASON = 'audio-engine-settings-apply-before-runtime-switch';

/** Applies what was saved, once nothing plays on an engine that it replaces. */
export async function takeUpdate(
  services: Needs<'bridge' | 'log' | 'show' | 'playback' | 'transport'>,
  applied: AppliedSettings,
  apply: ApplySettings,
  { settings, source }: SettingsUpdate,
): Promise<void> {
  const { show, playback, transport } = services;
  const { engine } = applied.document.audio;
  const document = sanitize(settings);
  if (source === 'advanced-set-logging') {
    // Nothing else has changed, and a show may run.
    applied.document = { ...applied.document, advanced: document.advanced };
    return;
  }
  if (source === 'settings-save' && document.audio.engine !== engine) {
    try {
      await playback.shutdown(REASON, { settleMs: 180, skipPreparationReschedule: true });
      if (engine === 'asio') await transport.hardResetAsioRuntime(REASON);
    } catch (error) {
      console.warn('Audio engine apply pre-shutdown failed', error);
    }
  }
  applied.stored = true;
  if (source === 'advanced-restore-defaults') {
    // They took the devices away, which a show that has a file keeps. The main process waits for what
    // is saved here before it closes or opens anything on the network.
    const devices = readProjectSettings(show.file.path ? applied.document : document);
    void applyDevices(services, apply, document, devices, source);
    return;
  }
  apply(document, source);
}
