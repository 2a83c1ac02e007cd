import type { ProjectSettings } from '../../../morvane-core/shows/project-profiles';
import type { Needs } from '../../services';

export type ProfileNeeds = Needs<'settings' | 'mixer' | 'transport' | 'watchdogLog'>;

/**
 * Has the workspace go by a show's devices and master level at once. Resolves when the settings
 * file has them, too, or can't take them. Never rejects.
 */
export async function applyProjectProfileSnapshot(
  { settings, mixer, transport, watchdogLog }: ProfileNeeds,
  devices: ProjectSettings,
  source: string,
): Promise<void> {
  const { audio } = devices;
  const output = audio.outputProfiles.find(({ isDefault }) => isDefault);
  watchdogLog('audio-engine-project-profile-applied', {
    source,
    projectEngine: audio.engine,
    runtimeEngine: settings.document.audio.engine,
    outputProfileId: output?.id ?? '',
    outputDeviceId: output?.systemDeviceId ?? '',
  });
  transport.invalidateAudioRuntimeReady(`project-profile-snapshot:${source}`);
  mixer.master.setDb(audio.masterDb);
  await settings.applyDevices(devices, source);
}
