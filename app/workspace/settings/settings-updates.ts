import type { SettingsUpdate } from '../../bridge/requests/settings';
import { sanitize } from '../../morvane-core/settings/sanitize';
import type { Needs } from '../services';
import type { AppliedSettings } from './applied-settings';
import type { ApplySettings } from './apply-settings';

const REASON = 'audio-engine-settings-apply-before-runtime-switch';

/** Applies what was saved, once nothing plays on an engine that it replaces. */
export async function takeUpdate(
  { playback, transport }: Needs<'playback' | 'transport'>,
  applied: AppliedSettings,
  apply: ApplySettings,
  { settings, source }: SettingsUpdate,
): Promise<void> {
  const { engine } = applied.document.audio;
  const document = sanitize(settings);
  if (source === 'settings-save' && document.audio.engine !== engine) {
    try {
      await playback.shutdown(REASON, { settleMs: 180, skipPreparationReschedule: true });
      if (engine === 'asio') await transport.hardResetAsioRuntime(REASON);
    } catch (error) {
      console.warn('Audio engine apply pre-shutdown failed', error);
    }
  }
  applied.stored = true;
  apply(document, source);
}
